/** What the duties of an open book ask of their session. None is called before all duties are made. */
export interface SessionCalls {
  /** Another place shows, or the same one in another layout. */
  arrived(): void;
  /** The text has scrolled for a moment, and may go on. */
  scrolled(): void;
  /** More is known of the place that shows. */
  report(): void;
  /** Paints the pages anew, or those of one section. */
  repaint(section?: number): void;
  /** Turns forward for the auto pager; true when the page moved. */
  turnPage(): Promise<boolean>;
  /** Shows the text as a flow, or as pages again. */
  scrollByItself(scrolls: boolean): void;
}
