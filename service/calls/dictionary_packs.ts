import { readFileSync } from 'node:fs';
import packs from '../content/dict_packs/packs.json' with { type: 'json' };
import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';

const names: Readonly<Record<string, string>> = { es: '西班牙语', fr: '法语', de: '德语' };

/** Small dictionaries of three languages, each a compressed database. */
export function addDictionaryPacks(service: LocalService): void {
  const { accounts } = service;

  service.on(
    'GET',
    '/api/app/v1/dict-packs',
    accounts.only(() => {
      const addressOf = (lang: string) => `/api/app/v1/dict-packs/${lang}/file`;
      return succeeded({
        packs: packs.map((pack) => ({ ...pack, name: names[pack.lang], url: addressOf(pack.lang) })),
      });
    }),
  );

  service.on(
    'GET',
    '/api/app/v1/dict-packs/:lang/file',
    accounts.only(({ params }) => {
      const pack = packs.find(({ lang }) => lang === params['lang']);
      if (!pack) return failed(404, 404, '词典不存在');
      const file = readFileSync(new URL(`../content/dict_packs/${pack.lang}.sqlite.gz`, import.meta.url));
      const headers = { 'content-type': 'application/gzip', 'content-length': `${file.length}` };
      return new Response(new Uint8Array(file), { headers });
    }),
  );
}
