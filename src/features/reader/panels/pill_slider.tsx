import type { KeyboardEvent, ReactNode } from 'react';
import { clamp } from '../../../common/clamp.ts';
import styles from './pill_slider.module.css';
import { type SidewaysDrag, type TrackPoint, useSidewaysDrag } from './use_sideways_drag.ts';

const thumbSize = 40;

export interface PillSliderProps extends Pick<SidewaysDrag, 'onCancel' | 'whileDragged'> {
  /** From 0 to 1. */
  readonly value: number;
  readonly onChanged: (fraction: number) => void;
  /** Of a drag; a tap has no start. */
  readonly onChangeStart?: (fraction: number) => void;
  readonly onChangeEnd?: (fraction: number) => void;
  readonly leading: ReactNode;
  readonly trailing: ReactNode;
  readonly thumbChild?: ReactNode;
  /** A place on the track that a tap leads back to. */
  readonly marker?: { readonly value: number; readonly label: string; readonly onTap: () => void } | undefined;
  /** What an arrow key adds or takes away. */
  readonly step: number;
  /** What screen readers call the slider, and its value. */
  readonly label: string;
  readonly valueText: string;
  readonly testId: string;
}

/** A thumb in a thick track. Its owner moves it, by giving it the value that it reported. */
export function PillSlider(props: PillSliderProps) {
  const { onChanged, onChangeEnd, marker, step } = props;
  const value = clamp(props.value, 0, 1);
  const choose = (fraction: number) => {
    onChanged(fraction);
    onChangeEnd?.(fraction);
  };
  const handlers = useSidewaysDrag({
    onTap: (point) => choose(fractionAt(point)),
    onStart: (point) => props.onChangeStart?.(fractionAt(point)),
    onMove: (point) => onChanged(fractionAt(point)),
    onEnd: (point) => onChangeEnd?.(fractionAt(point)),
    onCancel: props.onCancel,
    whileDragged: props.whileDragged,
  });
  const onKeyDown = (event: KeyboardEvent) => {
    const [less, more] = [value - step, value + step];
    const next = { ArrowLeft: less, ArrowDown: less, ArrowRight: more, ArrowUp: more, Home: 0, End: 1 }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    choose(clamp(next, 0, 1));
  };

  return (
    <div className={styles.slider} style={{ '--value': value }} data-own-drag data-testid={props.testId} {...handlers}>
      <div
        className={styles.track}
        role="slider"
        tabIndex={0}
        aria-label={props.label}
        aria-valuenow={Math.round(value * 100)}
        aria-valuetext={props.valueText}
        onKeyDown={onKeyDown}
      >
        <span className={styles.active} />
        <span className={styles.end}>{props.leading}</span>
        <span className={styles.end}>{props.trailing}</span>
      </div>
      {marker && (
        <button
          type="button"
          className={styles.marker}
          style={{ '--value': clamp(marker.value, 0, 1) }}
          title={marker.label}
          aria-label={marker.label}
          data-testid="progress-previous-marker"
          onClick={marker.onTap}
        />
      )}
      <span className={styles.thumb} aria-hidden="true">
        {props.thumbChild}
      </span>
    </div>
  );
}

/** Measured from the thumb's middle, which stays half a thumb away from both ends. */
function fractionAt({ x, width }: TrackPoint): number {
  return width > thumbSize ? clamp((x - thumbSize / 2) / (width - thumbSize), 0, 1) : 0;
}

export interface LevelSliderProps extends Pick<
  PillSliderProps,
  'leading' | 'trailing' | 'thumbChild' | 'label' | 'valueText' | 'testId' | 'whileDragged'
> {
  readonly count: number;
  readonly index: number;
  readonly onChanged: (index: number) => void;
}

/** A slider that snaps to levels, and reports only another level than the one it shows. */
export function LevelSlider({ count, index, onChanged, ...slider }: LevelSliderProps) {
  return (
    <PillSlider
      {...slider}
      value={index / (count - 1)}
      step={1 / (count - 1)}
      onChanged={(fraction) => {
        const level = Math.round(fraction * (count - 1));
        if (level !== index) onChanged(level);
      }}
    />
  );
}
