import type { JsonObject } from '../../common/json_values.ts';
import {
  areDistinct,
  check,
  checkedAddress,
  checkedChoice,
  checkedList,
  checkedObject,
  checkedString,
  checkOptionalTime,
  isAbsent,
} from '../public/checked_fields.ts';
import { mainlandPolicies, ResourceSource } from './resource_source.ts';

const badList = '资源站配置版本无效';

/** The list of book sites, as the service has published it for the place where it takes the reader to be. */
export class ResourceSnapshot {
  private constructor(
    private readonly _region: 'mainland' | 'other' | 'unknown',
    private readonly _enabled: readonly ResourceSource[],
    /** Whose data told the service that place. */
    readonly attribution: { readonly label: string; readonly url: string } | undefined,
  ) {}

  static fromJson(json: JsonObject): ResourceSnapshot {
    check(json['schema_version'] === 1, badList);
    const region = checkedChoice(json['region'], ['mainland', 'other', 'unknown'], badList);
    const list = checkedList(json['sources'], 128, badList);
    check(/^\d+$/.test(checkedString(json['version'], 32)), '发布版本无效');
    checkOptionalTime(json['updated_at'], '发布时间无效');
    const sources = list.map((source) => ResourceSource.fromJson(checkedObject(source, '资源站无效')));
    check(areDistinct(sources.map(({ id }) => id)), '重复资源站');
    const enabled = sources.filter((source) => source.enabled);
    return new ResourceSnapshot(region, enabled, readAttribution(json['geoip_attribution']));
  }

  get hasRegionalHidden(): boolean {
    return this._region === 'mainland' && this._enabled.some(({ mainlandPolicy }) => mainlandPolicy === 'hide');
  }

  visible(showRegional: boolean): ResourceSource[] {
    const byId = this._enabled.toSorted((a, b) => (a.id < b.id ? -1 : 1));
    if (this._region !== 'mainland') return byId.sort((a, b) => a.sort - b.sort);
    const rank = ({ mainlandPolicy }: ResourceSource) => mainlandPolicies.indexOf(mainlandPolicy);
    return byId
      .filter(({ mainlandPolicy }) => showRegional || mainlandPolicy !== 'hide')
      .sort((a, b) => rank(a) - rank(b) || a.mainlandSort - b.mainlandSort);
  }
}

function readAttribution(value: unknown): ResourceSnapshot['attribution'] {
  if (isAbsent(value)) return undefined;
  const json = checkedObject(value, '来源无效');
  return { label: checkedString(json['label'], 200), url: checkedAddress(json['url']) };
}
