export type News = 'recorded' | 'absent' | 'doubt';

/** An amount that the user has typed. No other one on the phone is equal. */
export interface Sum {
  readonly part: string;
  readonly amount: number;
  /** What he was last told about it; nothing while nobody has spoken. */
  news?: News;
  /** He has been told that nobody knows what became of it, and goes on to something else. */
  isGivenUp?: true;
}

/** One thing that the user wants recorded once, in one or several parts. A sum that he corrects leaves its part another one. */
export class Wish {
  readonly sums: Sum[] = [];

  constructor(
    private readonly parts: readonly string[],
    private readonly newAmount: (part: string) => number,
  ) {
    this.correct();
  }

  /** He types other amounts for what he does not know to be recorded. */
  correct(): void {
    for (const part of this.parts) if (!this.has(part)) this.sums.push({ part, amount: this.newAmount(part) });
  }

  /** The amounts that he still wants recorded. */
  open = (): Sum[] =>
    this.parts.flatMap((part) => (this.has(part) ? [] : this.sums.findLast((sum) => sum.part === part)!));

  giveUp(): void {
    for (const sum of this.sums) if (sum.news !== 'recorded') sum.isGivenUp = true;
  }

  /** Where what he believes is not what is recorded. `records`: how often a sum is. */
  contradictions(records: (sum: Sum) => number): string[] {
    const wrong: string[] = [];
    for (const sum of this.sums) {
      const count = records(sum);
      const allowed = { recorded: [1], absent: [0], doubt: [0, 1] }[sum.news ?? 'doubt'];
      if (!allowed.includes(count))
        wrong.push(`${sum.part} ${sum.amount} is recorded ${count} times, and he knows: ${sum.news}`);
    }
    for (const part of this.parts) {
      const recorded = this.sums.filter((sum) => sum.part === part && !sum.isGivenUp && records(sum) > 0);
      if (recorded.length > 1) {
        wrong.push(
          `${part} is recorded in place of one another: ${recorded.map(({ amount }) => amount).join(' and ')}`,
        );
      }
    }
    return wrong;
  }

  private has = (part: string) => this.sums.some((sum) => sum.part === part && sum.news === 'recorded');
}
