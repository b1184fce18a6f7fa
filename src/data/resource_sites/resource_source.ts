import { asObject, type JsonObject } from '../../common/json_values.ts';
import {
  areDistinct,
  check,
  checkedAddress,
  checkedChoice,
  checkedInteger,
  checkedString,
  checkedStrings,
  languageTagPattern,
} from '../public/checked_fields.ts';

/** In the order in which such sites are listed in mainland China. */
export const mainlandPolicies = ['show', 'deprioritize', 'hide'] as const;

const englishNames = new Map([
  ['TV5MONDE 数字图书馆', 'TV5MONDE Digital Library'],
  ['Wikisource／维基文库', 'Wikisource'],
]);
const englishTags = new Map([
  ['搜索依赖 Google', 'Google-powered search'],
  ['论坛附件', 'Forum attachments'],
  ['部分书支持 EPUB', 'EPUB for selected books'],
  ['需导出 EPUB', 'Export EPUB'],
  ['需账号', 'Account required'],
]);
const badPolicy = '资源站策略无效';

/** An outside site where books can be had. */
export class ResourceSource {
  readonly id: string;
  readonly enabled: boolean;
  readonly mainlandPolicy: (typeof mainlandPolicies)[number];
  readonly sort: number;
  readonly mainlandSort: number;
  /** The site takes no search text in its address. */
  readonly browse: boolean;
  private readonly _name: string;
  private readonly _nameEn: string;
  private readonly _description: string;
  private readonly _descriptionEn: string;
  private readonly _tags: readonly string[];
  private readonly _searchUrl: string;
  private readonly _queryParam: string;

  static fromJson(json: JsonObject): ResourceSource {
    return new ResourceSource({ name_en: '', description_en: '', ...json });
  }

  private constructor(json: JsonObject) {
    this.id = checkedString(json['id'], 64);
    check(/^[a-z][a-z0-9_-]{1,63}$/.test(this.id), '资源站标识无效');
    this._name = checkedString(json['name'], 120);
    this._nameEn = checkedString(json['name_en'], 120, { empty: true });
    this._description = checkedString(json['description'], 400, { empty: true });
    this._descriptionEn = checkedString(json['description_en'], 400, { empty: true });
    const languages = checkedStrings(json['languages'], 16, 35);
    check(languages.length > 0 && languages.every((tag) => languageTagPattern.test(tag)), '语言代码无效');
    const formats = checkedStrings(json['formats'], 2, 10);
    const readable = formats.every((format) => format === 'epub' || format === 'txt');
    check(formats.length > 0 && areDistinct(formats) && readable, '资源站格式无效');
    this._tags = checkedStrings(json['tags'], 6, 40);
    this.enabled = checkedChoice(json['status'], ['draft', 'enabled', 'disabled'], badPolicy) === 'enabled';
    this.mainlandPolicy = checkedChoice(json['mainland_policy'], mainlandPolicies, badPolicy);
    this.sort = checkedInteger(json['sort'], 0, 10_000, badPolicy);
    this.mainlandSort = checkedInteger(json['mainland_sort'], 0, 10_000, badPolicy);
    checkedAddress(json['homepage_url']);
    const search = asObject(json['search']) ?? {};
    this.browse = checkedChoice(search['mode'], ['query', 'browse'], '资源站打开方式无效') === 'browse';
    this._searchUrl = checkedAddress(search['url']);
    this._queryParam = checkedString(search['query_param'], 64, { empty: true });
    if (this.browse) check(this._queryParam === '', 'browse 参数须为空');
    else check(/^[A-Za-z][A-Za-z0-9_-]{0,63}$/.test(this._queryParam), '资源站搜索参数无效');
  }

  get host(): string {
    return new URL(this._searchUrl).host;
  }

  nameFor(english: boolean): string {
    return (english && (englishNames.get(this._nameEn) ?? this._nameEn)) || this._name;
  }

  descriptionFor(english: boolean): string {
    return (english && this._descriptionEn) || this._description;
  }

  tagsFor(english: boolean): readonly string[] {
    return english ? this._tags.map((tag) => englishTags.get(tag) ?? tag) : this._tags;
  }

  searchUri(text: string): string {
    const url = new URL(this._searchUrl);
    if (this.browse) return url.href;
    url.searchParams.set(this._queryParam, text.trim());
    // The two characters that browsers encode otherwise than the standard for addresses says.
    url.search = url.search.replaceAll('*', '%2A').replaceAll('%7E', '~');
    return url.href;
  }
}
