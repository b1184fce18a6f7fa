import type { ComponentType, ReactNode } from 'react';
import type { Offset } from '../../../common/geometry.ts';
import type { ReaderSelectionAction } from '../../settings/reader_options.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import type { ReaderSelection } from '../text/hit_tester.ts';
import type { TapTarget } from './text_taps.ts';

/** What a layer around the text gets: it may move the text, lay something over it and take fingers for itself. */
export interface ReaderInteractionLayerProps {
  readonly engine: ReaderEngine;
  /** The text scrolls. */
  readonly scroll: boolean;
  /** The page on view has a bookmark. */
  readonly bookmarked: boolean;
  /** Bars lie over the text. */
  readonly underBars: boolean;
  readonly onPullBookmark: (() => Promise<void>) | undefined;
  readonly onSelectionAction: ReaderSelectionHandler | undefined;
  /** Call it with true when a selection begins and with false when it has ended: no page turns in between. */
  readonly onInteraction: (isSelecting: boolean) => void;
  /** Does what taps at that point do. */
  readonly onTake: (position: Offset, target: TapTarget) => void;
  readonly children: ReactNode;
}

export type ReaderSelectionHandler = (action: ReaderSelectionAction, selection: ReaderSelection) => Promise<void>;

export type ReaderInteractionLayer = ComponentType<ReaderInteractionLayerProps>;
