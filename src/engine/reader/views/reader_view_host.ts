/** What a reading view asks of the screen around it. */
export interface ReaderViewHost {
  /** Leaves the reader. */
  exit(): void;
  showFootnote(text: string): void;
  /** The reader went past the book's last page. Without it, a drag there only stretches the page. */
  readonly onReachEnd?: (() => void) | undefined;
  /** A page follows the book's last one. */
  readonly hasEndPage: boolean;
  /** Loads what the end page shows. */
  readonly onPrepareEndDetail?: (() => Promise<void>) | undefined;
  readonly onEndDetailChanged?: ((isShown: boolean) => void) | undefined;
}

/** The host as it is at the moment. */
export interface HostRef {
  readonly current: ReaderViewHost;
}
