/** Gives true when it has handled the press. */
export type CoreBackAction = () => boolean | undefined | void;

/** What the hardware back button does, the highest priority first and otherwise in the order of registration. */
export class BackActions {
  private actions: { fn: CoreBackAction; priority: number }[] = [];

  /** The returned function removes the action, and gives whether it was still there. */
  add(fn: CoreBackAction, priority: number): () => boolean {
    const action = { fn, priority };
    this.actions = [...this.actions, action].sort((a, b) => b.priority - a.priority);

    return () => {
      const had = this.actions.includes(action);
      this.actions = this.actions.filter(other => other !== action);

      return had;
    };
  }

  /** Runs the actions with a priority from `lowest` to below `limit`. Gives whether one has handled the press. */
  run(lowest: number, limit = Infinity): boolean {
    return this.actions.some(({ fn, priority }) => priority >= lowest && priority < limit && fn() === true);
  }
}
