import { describeError } from '../../common/debug_log.ts';
import { FormatError } from '../../common/errors.ts';
import { type ImportReply, type ImportRequest, importJobs } from './import_jobs.ts';

declare const self: DedicatedWorkerGlobalScope;

self.onmessage = async ({ data: { job, input } }: MessageEvent<ImportRequest>) => {
  const run = importJobs[job] as (given: typeof input) => Promise<unknown>;
  let reply: ImportReply;
  try {
    reply = { value: await run(input) };
  } catch (error) {
    reply = error instanceof FormatError ? { refusal: error.message } : { failure: describeError(error) };
  }
  self.postMessage(reply);
};
