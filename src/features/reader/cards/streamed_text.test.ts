import { expect, test, vi } from 'vitest';
import { failed } from '../../../../service/replies.ts';
import { replaced } from '../../../../service/trouble.ts';
import { ServiceConnection } from '../../../data/testing/service_connection.ts';
import { HttpTranslateRepository } from '../../../data/translate/translate_repository.ts';
import { refusal, settle, TestCardContext, testHit } from '../testing/card_in_tests.ts';
import { AnalysisState } from './analysis_state.ts';
import { translateHit } from './card_context.ts';

const hit = testHit('word', 'prince');

test.each([
  [['王', '子'], '', '王子', '王子'],
  [['王', '子'], '亲王', '亲王', '王子'],
  [[], '亲王', '亲王', '亲王'],
])('pieces %j and the final "%s" give the translation "%s" and the analysis "%s"', async (pieces, last, a, b) => {
  const context = new TestCardContext(hit);
  const translation = translateHit(context);
  await context.send(...pieces);
  expect([translation.state, translation.wholeText]).toEqual([{ kind: 'streaming', text: pieces.join('') }, '']);
  await context.send({ kind: 'done', text: last, detail: undefined });
  expect(translation.wholeText).toBe(a);

  const sheet = new AnalysisState(context);
  await context.send(...pieces, { kind: 'analyzed', translation: last, tokens: [], grammarNotes: [] });
  expect(sheet.analysis).toMatchObject({ kind: 'done', text: b });
});

test('a stream that throws is a failure without a code', async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  const context = new TestCardContext(hit);
  const translation = translateHit(context);
  context.requests[0]!.events.end({ error: new Error('broken') });
  await settle();
  expect(translation.state).toEqual({ kind: 'failed', network: false, code: undefined, pause: undefined });
});

test('a guest whose token was refused gets the translation all the same', async () => {
  const { service, session, client } = new ServiceConnection();
  await session.restore();
  const { scope, localScope } = session;
  service.disturb(
    '/api/app/v1/translate',
    replaced(() => failed(401, 40100, '请重新登录')),
  );
  const translation = translateHit({
    ...new TestCardContext(hit),
    translateRepository: new HttpTranslateRepository(session, client),
    isCurrent: () => localScope.isCurrent(session),
  });
  await vi.waitFor(() => expect(translation.wholeText).toBe('亲王'), { timeout: 10_000 });
  expect(scope.isCurrent(session)).toBe(false);
});

test.each([
  ['is asked again only once', true, 2],
  ['is not asked again for another reader', false, 1],
])('what a new session broke off %s', async (_, sameReader, requests) => {
  const context = new TestCardContext(hit);
  context.isCurrent.mockReturnValue(sameReader);
  const translation = translateHit(context);
  await context.send(refusal(40101));
  await context.send(refusal(40101));
  expect(translation.state.kind).toBe('failed');
  expect(context.requests).toHaveLength(requests);
});
