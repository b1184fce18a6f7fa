import { afterNextFrame } from '../../platform/frame_clock.ts';

export type LayoutPriority = 'urgent' | 'high' | 'normal' | 'idle';

const priorities: readonly LayoutPriority[] = ['urgent', 'high', 'normal', 'idle'];

/** Milliseconds of layout a frame, usually and while a page turns. */
const frameBudget = 6;
const turningBudget = 2;
/** So long the page that the reader waits for may hold up everything else: once, or while nothing else shows. */
const urgentBudget = 50;

export const letFrameIn = Symbol('letFrameIn');

export interface LayoutTask {
  /** Does one piece of work at each advance. Yields `letFrameIn` when it has made what the next frame is to show. */
  readonly steps: Iterator<unknown>;
  /** Runs at the end, after a failure too, but not when the task was cancelled. */
  readonly onDone: () => void;
  readonly onError: (error: unknown) => void;
  readonly onCancel?: () => void;
}

export interface LayoutTaskHandle {
  /** Stops the work; the task hears of it when the scheduler comes to it. */
  cancel(): void;
}

/** Calls back once, when the present frame is drawn. */
export type AfterFrame = (callback: () => void) => void;

class QueuedTask implements LayoutTaskHandle {
  private readonly _task: LayoutTask;
  private _done = false;
  private _cancelled = false;
  private _finished = false;

  constructor(task: LayoutTask) {
    this._task = task;
  }

  get isOver(): boolean {
    return this._done || this._cancelled;
  }

  cancel(): void {
    this._cancelled = true;
  }

  /** What the step yielded. */
  step(): unknown {
    if (this.isOver) return undefined;
    try {
      const { done, value } = this._task.steps.next();
      this._done = done === true;
      return value;
    } catch (error) {
      this._done = true;
      this._task.onError(error);
      return undefined;
    }
  }

  finish(): void {
    if (this._finished) return;
    this._finished = true;
    if (this._cancelled) this._task.onCancel?.();
    else this._task.onDone();
  }
}

/** Runs layout work piece by piece after each frame, so that it never holds one up. */
export class LayoutScheduler {
  /** Whether a page is turning: then layout takes less of each frame and idle work waits. */
  isTurning: (() => boolean) | undefined;
  /** Whether no page shows yet that could stutter: then urgent work takes more of each frame. */
  isBlank: (() => boolean) | undefined;
  private readonly _queues = new Map<LayoutPriority, QueuedTask[]>(priorities.map((priority) => [priority, []]));
  private readonly _afterFrame: AfterFrame;
  private readonly _now: () => number;
  private _frameRequested = false;

  constructor(afterFrame: AfterFrame = nextFrame, now: () => number = () => performance.now()) {
    this._afterFrame = afterFrame;
    this._now = now;
  }

  get hasPending(): boolean {
    return priorities.some((priority) => this._queues.get(priority)!.length > 0);
  }

  /** An urgent task starts at once and is often done before this returns. */
  submit(task: LayoutTask, priority: LayoutPriority): LayoutTaskHandle {
    const queued = new QueuedTask(task);
    this._add(queued, priority);
    return queued;
  }

  /** The reader waits for a task that was submitted as less pressing: it goes on like an urgent one. */
  hurry(task: LayoutTaskHandle): void {
    for (const priority of priorities) {
      const queue = this._queues.get(priority)!;
      const index = priority === 'urgent' ? -1 : queue.findIndex((each) => each === task);
      const [queued] = index < 0 ? [] : queue.splice(index, 1);
      if (queued) this._add(queued, 'urgent');
    }
  }

  cancelAll(): void {
    for (const queue of this._queues.values()) {
      for (const task of queue.splice(0)) {
        task.cancel();
        task.finish();
      }
    }
  }

  /** One frame's worth of work. A task that ends leaves room for at least one step of the next. */
  runFrame(): void {
    try {
      this._runQueues(this.isTurning?.() ?? false);
    } finally {
      if (this.hasPending) this._requestFrame();
    }
  }

  private _runQueues(turning: boolean): void {
    const start = this._now();
    for (const priority of priorities) {
      if (turning && priority === 'idle') continue;
      const isAwaited = priority === 'urgent' && this.isBlank?.();
      const deadline = start + (isAwaited ? urgentBudget : turning ? turningBudget : frameBudget);
      const queue = this._queues.get(priority)!;
      while (queue.length > 0) {
        const task = queue[0]!;
        if (!this._run(task, deadline)) return;
        queue.splice(queue.indexOf(task), 1);
        task.finish();
      }
    }
  }

  private _add(task: QueuedTask, priority: LayoutPriority): void {
    if (priority === 'urgent' && this._run(task, this._now() + urgentBudget)) {
      task.finish();
      return;
    }
    const queue = this._queues.get(priority)!;
    // What the reader asked for last comes first: nobody waits for the rest of the chapter that was left.
    if (priority === 'urgent') queue.unshift(task);
    else queue.push(task);
    this._requestFrame();
  }

  /** Steps the task until it is over; false when the deadline or a frame comes first. */
  private _run(task: QueuedTask, deadline: number): boolean {
    while (!task.isOver) {
      const yielded = task.step();
      if (!task.isOver && (yielded === letFrameIn || this._now() >= deadline)) return false;
    }
    return true;
  }

  private _requestFrame(): void {
    if (this._frameRequested) return;
    this._frameRequested = true;
    this._afterFrame(() => {
      this._frameRequested = false;
      this.runFrame();
    });
  }
}

/** Node has no frames: there the work goes on a little later. */
const nextFrame: AfterFrame = (callback) =>
  void (typeof requestAnimationFrame === 'function' ? afterNextFrame(callback) : setTimeout(callback));
