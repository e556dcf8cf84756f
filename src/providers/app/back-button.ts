/** Returns true if it has handled the press. */
export type CoreBackAction = () => boolean | undefined | void;

/** The actions of the hardware back button, sorted by priority and then by registration. */
export class BackActions {
  private actions: { fn: CoreBackAction; priority: number }[] = [];

  /** Returns a function that removes the action, and returns whether it was still registered. */
  add(fn: CoreBackAction, priority: number): () => boolean {
    const action = { fn, priority };
    this.actions = [...this.actions, action].sort((a, b) => b.priority - a.priority);

    return () => {
      const had = this.actions.includes(action);
      this.actions = this.actions.filter(other => other !== action);

      return had;
    };
  }

  /** Runs the actions with a priority from `lowest` to below `limit`. Returns whether one has handled the press. */
  run(lowest: number, limit = Infinity): boolean {
    return this.actions.some(({ fn, priority }) => priority >= lowest && priority < limit && fn() === true);
  }
}
