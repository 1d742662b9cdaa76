import type { CategoryArticle } from "../articles";

export const plans: readonly CategoryArticle[] = [
  {
    id: "reading-plans",
    title: "Follow a reading plan",
    summary: "A few chapters every day, with a list that remembers how far you have come.",
    body: `Run "Show Bible verses" to see the books in the left sidebar, and click "Reading plans" above them. Choose a plan, and it opens in a tab.

Each day names its chapters. Click one to read it, and the day is ticked off. You can also tick a day yourself, or take the tick away.

When you come back, the plan opens at the next day. There are no dates to miss: if you skip a week, go on where you were.`,
  },
  {
    id: "built-in-plans",
    title: "The three plans",
    summary: "The whole story, the life of Christ, or a month of psalms and proverbs.",
    body: `- **"The Story in 30 Days"** — from creation to new creation, a few great chapters at a time. Good if you are new to the Bible.
- **"Life of Christ in 14 Days"** — the gospels in two weeks, fit for Advent or Lent.
- **"Psalms + Proverbs · 31 Days"** — a prayer and some wisdom for each day of a month.

You can follow several at once. A short note on each day, with the "Daily devotion" template, makes a plan worth coming back to.`,
  },
  {
    id: "reset-plan",
    title: "Start a plan again",
    summary: "Clear all ticks with one button, for another year or another group.",
    body: `Open the plan and press "Reset" beside its progress, then "Confirm?". All ticks are gone for good. The notes that you wrote along the way stay.

Each study counts its own days. If you read the same plan with a friend, give it a study of its own, and both counts are right.

Progress is kept on this machine and not in the study's folder. On another computer you begin with an empty list.`,
  },
];
