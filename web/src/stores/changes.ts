/** Keeps what people change and what is asked of the core in order: the core answers calls side by side, so that the
 * answer to an older one can come last. */
export class Changes {
  private last: Promise<unknown> = Promise.resolve();
  private begun = 0;
  private underWay = 0;

  /** Carries out a change when the changes before it have ended. */
  make<Answer>(change: () => Promise<Answer>): Promise<Answer> {
    this.begun++;
    this.underWay++;
    const done = this.last.then(change).finally(() => this.underWay--);
    this.last = done.catch(() => {});
    return done;
  }

  /** Asks a question when no change is under way, and again if one began before the answer. */
  async ask<Answer>(question: () => Promise<Answer>): Promise<Answer> {
    for (;;) {
      // Not even a settled promise is awaited: the window's first questions leave before the next script runs.
      while (this.underWay > 0) await this.last;
      const begun = this.begun;
      const answer = await question();
      if (begun === this.begun) return answer;
    }
  }
}
