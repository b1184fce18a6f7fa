import { setTimeout as sleep } from 'node:timers/promises';
import { serviceCode } from '../../src/data/api/service_code.ts';
import type { LocalService } from '../local_service.ts';
import { failed } from '../replies.ts';
import { pauseTranslation, refusalWhilePaused } from './translation_appeals.ts';

/** Whoever has this word translated is paused for an hour, and can try the appeals. */
export const pauseWord = 'vunapause';

interface TextRequest {
  readonly text?: unknown;
  readonly granularity?: unknown;
  readonly target_lang?: unknown;
}

/** Translates nothing: streams sample texts, which say so, in the form in which the service streams real ones. */
export function addTranslation(service: LocalService): void {
  const { accounts } = service;
  service.on(
    'POST',
    '/api/app/v1/translate',
    accounts.only(async ({ request }, userId) => {
      const { text, granularity, target_lang: target } = (await request.json()) as TextRequest;
      if (typeof text !== 'string' || text === '') return failed(400, serviceCode.invalidRequest, '缺少文本');
      if (text === pauseWord) pauseTranslation(service, userId, 3_600_000);
      const refusal = refusalWhilePaused(service, userId);
      if (refusal) return refusal;
      const sample = sampleOf(text, target);
      const detail = {
        examples: [{ source: `A sample sentence with “${text}”.`, translation: `含有“${text}”的示例句。` }],
      };
      return stream(sample, { text: sample, ...(granularity === 'word' && { detail }) });
    }),
  );
  service.on(
    'POST',
    '/api/app/v1/analyze',
    accounts.only(async ({ request }, userId) => {
      const { text, target_lang: target } = (await request.json()) as TextRequest;
      if (typeof text !== 'string' || text === '') return failed(400, serviceCode.invalidRequest, '缺少文本');
      const refusal = refusalWhilePaused(service, userId);
      if (refusal) return refusal;
      const translation = sampleOf(text, target);
      const [gloss, note] =
        target === 'en'
          ? ['sample meaning', 'A sample from the local service, no real analysis.']
          : ['示例释义', '本机服务给出的示例，不是真正的分析。'];
      const tokens = (text.match(/[\p{L}\p{M}'’-]+/gu) ?? []).map((surface) => ({ surface, gloss }));
      return stream(translation, { translation, tokens, grammar_notes: [note] });
    }),
  );
}

function sampleOf(text: string, target: unknown): string {
  return target === 'en' ? `Sample translation: “${text}”` : `示例译文：“${text}”`;
}

function stream(text: string, done: unknown): Response {
  const pieces = text.match(/.{1,8}/gsu) ?? [];
  const events = [
    ...pieces.map((piece) => `event: delta\ndata: ${JSON.stringify({ text: piece })}\n\n`),
    `event: done\ndata: ${JSON.stringify(done)}\n\n`,
  ];
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      await sleep(20);
      controller.enqueue(new TextEncoder().encode(events.shift()));
      if (events.length === 0) controller.close();
    },
  });
  return new Response(body, { headers: { 'content-type': 'text/event-stream; charset=utf-8' } });
}
