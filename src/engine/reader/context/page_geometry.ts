import { type EdgeInsets, type Size, zeroInsets } from '../../../common/geometry.ts';
import type { BookInfo } from '../../book/book_info.ts';
import { LayoutSpec } from '../../layout/layout_spec.ts';
import { ReaderSettings } from '../../settings/reader_settings.ts';
import { ReaderLayout } from './reader_layout.ts';

/** A phone's page, until a view says how large it is. */
const standInView: Size = { width: 390, height: 844 };

interface PageGeometryFields {
  readonly settings: ReaderSettings;
  readonly viewportSize: Size | undefined;
  readonly devicePixelRatio: number;
  readonly safeInsets: EdgeInsets;
  /** The auto pager scrolls, whatever the page mode is. */
  readonly scrollsByItself: boolean;
}

/** All that decides how large pages are and whether there are any. */
export class PageGeometry implements PageGeometryFields {
  readonly settings: ReaderSettings = new ReaderSettings();
  readonly viewportSize: Size | undefined = undefined;
  readonly devicePixelRatio: number = 1;
  readonly safeInsets: EdgeInsets = zeroInsets;
  readonly scrollsByItself: boolean = false;
  /** The text shows as one flow that scrolls, not as pages. */
  readonly flowing: boolean;
  readonly layout: ReaderLayout;
  private _spec: { readonly info: BookInfo; readonly spec: LayoutSpec } | undefined;

  constructor(fields: Partial<PageGeometryFields> = {}) {
    Object.assign(this, fields);
    this.flowing = this.settings.pageMode === 'scroll' || this.scrollsByItself;
    this.layout = ReaderLayout.resolve(this.settings, this.view, this.flowing, this.safeInsets);
  }

  copyWith(changes: Partial<PageGeometryFields>): PageGeometry {
    const { settings, viewportSize, devicePixelRatio, safeInsets, scrollsByItself } = this;
    return new PageGeometry({
      settings,
      viewportSize,
      devicePixelRatio,
      safeInsets,
      scrollsByItself,
      ...changes,
    });
  }

  get view(): Size {
    return this.viewportSize ?? standInView;
  }

  specFor(info: BookInfo): LayoutSpec {
    if (this._spec?.info !== info) {
      const { spread, pageSize } = this.layout;
      const { top, bottom, left, right } = this.safeInsets;
      // A spread has its outer insets beside its pages, not in them.
      const sides = spread ? {} : { safeLeft: left, safeRight: right };
      const spec = LayoutSpec.fromSettings(this.settings, pageSize, info, {
        safeTop: top,
        safeBottom: bottom,
        ...sides,
      });
      this._spec = { info, spec };
    }
    return this._spec.spec;
  }
}
