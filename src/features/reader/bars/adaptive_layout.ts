import type { Size } from '../../../common/geometry.ts';

const widestPanel = 600;

/** How the reading screen shares its room between text, panels and sidebar. */
export class ReaderAdaptiveLayout {
  constructor(
    /** With what a keyboard covers: a tablet must not lose its sidebar at the first letter typed into it. */
    readonly viewportSize: Size,
    /** The keyboard's height. */
    readonly bottomInset: number,
  ) {}

  get supportsSidebar(): boolean {
    return this.viewportSize.width >= 1000 && this.viewportSize.height >= 480;
  }

  get sidebarWidth(): number {
    return this.supportsSidebar ? 360 : 0;
  }

  get availableHeight(): number {
    return Math.max(0, this.viewportSize.height - this.bottomInset);
  }

  readingSize(hasSidebar: boolean): Size {
    return { width: this.viewportSize.width - (hasSidebar ? this.sidebarWidth : 0), height: this.availableHeight };
  }

  /** What stays free on either side of the panels and keys. */
  panelInset(hasSidebar: boolean): number {
    return Math.max(0, (this.readingSize(hasSidebar).width - widestPanel) / 2);
  }
}
