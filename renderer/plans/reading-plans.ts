/** Whole chapters to be read day by day. */
export interface ReadingPlan {
  /** Stands in the paths of tabs and with the progress, so it stays as it is. */
  id: string;
  name: string;
  description: string;
  days: PlanDay[];
}

export interface PlanDay {
  /** From 1 on. */
  day: number;
  label: string;
  refs: PlanRef[];
}

export interface PlanRef {
  book: string;
  chapter: number;
  /** 1 for a whole chapter. */
  verse: number;
  endVerse?: number;
}

/** A day's label, and its chapters by their book, both in the order in which they are read. */
type Reading = [label: string, chapters: Record<string, number[]>];

const STORY: Reading[] = [
  ["Creation", { Genesis: [1, 2] }],
  ["The Fall", { Genesis: [3] }],
  ["The Flood", { Genesis: [6, 7, 8] }],
  ["Abraham called", { Genesis: [12, 15] }],
  ["Joseph in Egypt", { Genesis: [37, 45] }],
  ["The burning bush", { Exodus: [3, 4] }],
  ["Passover", { Exodus: [12] }],
  ["Red Sea + Sinai", { Exodus: [14, 20] }],
  ["The tabernacle", { Exodus: [25, 40] }],
  ["Shema", { Deuteronomy: [6, 30] }],
  ["Jericho", { Joshua: [1, 6] }],
  ["David anointed", { "1 Samuel": [16, 17] }],
  ["David's Psalms", { Psalms: [23, 51] }],
  ["Solomon + the Temple", { "1 Kings": [3, 8] }],
  ["Elijah", { "1 Kings": [18, 19] }],
  ["Isaiah 53", { Isaiah: [53] }],
  ["Ezekiel + dry bones", { Ezekiel: [37] }],
  ["Daniel in exile", { Daniel: [3, 6] }],
  ["Jonah", { Jonah: [1, 2, 3, 4] }],
  ["The Word became flesh", { John: [1] }],
  ["The Sermon on the Mount", { Matthew: [5, 6] }],
  ["Kingdom parables", { Matthew: [13], Luke: [15] }],
  ["Bread of life", { John: [6] }],
  ["The Good Shepherd", { John: [10] }],
  ["The Upper Room", { John: [14, 15] }],
  ["The cross", { John: [18, 19] }],
  ["The resurrection", { John: [20], Matthew: [28] }],
  ["Pentecost", { Acts: [2] }],
  ["Justified by faith", { Romans: [3, 8] }],
  ["New creation", { Revelation: [21, 22] }],
];

const LIFE_OF_CHRIST: Reading[] = [
  ["In the beginning was the Word", { John: [1] }],
  ["Birth narratives", { Matthew: [1], Luke: [2] }],
  ["Baptism + temptation", { Matthew: [3, 4] }],
  ["Sermon on the Mount", { Matthew: [5, 6, 7] }],
  ["Calming the storm", { Mark: [4, 5] }],
  ["Feeding + walking on water", { Matthew: [14], John: [6] }],
  ["Who do you say I am?", { Matthew: [16], Luke: [9] }],
  ["Kingdom parables", { Luke: [15], Matthew: [13] }],
  ["Raising Lazarus", { John: [11] }],
  ["Triumphal entry", { Matthew: [21], Mark: [11] }],
  ["Upper Room", { John: [13, 14, 15] }],
  ["Gethsemane + trial", { Mark: [14], John: [18] }],
  ["The crucifixion", { Luke: [23], John: [19] }],
  ["Risen", { Luke: [24], John: [20, 21] }],
];

/** Five psalms a day and one chapter of Proverbs. The last day has no psalm left. */
const PSALMS_AND_PROVERBS = Array.from({ length: 31 }, (_, i): Reading => {
  const psalms = [1, 2, 3, 4, 5].map((psalm) => 5 * i + psalm).filter((psalm) => psalm <= 150);
  return [`Day ${i + 1}`, { Psalms: psalms, Proverbs: [i + 1] }];
});

export const READING_PLANS: ReadingPlan[] = [
  {
    id: "story-30",
    name: "The Story in 30 Days",
    description: "A month-long walk through the redemption arc, from Genesis to Revelation.",
    days: STORY.map(makeDay),
  },
  {
    id: "life-of-christ-14",
    name: "Life of Christ in 14 Days",
    description: "A two-week walk through the gospel accounts of Jesus.",
    days: LIFE_OF_CHRIST.map(makeDay),
  },
  {
    id: "psalms-proverbs-31",
    name: "Psalms + Proverbs · 31 Days",
    description: "A daily pairing: five psalms and one chapter of Proverbs each day for a month.",
    days: PSALMS_AND_PROVERBS.map(makeDay),
  },
];

function makeDay([label, books]: Reading, i: number): PlanDay {
  const refs = Object.entries(books).flatMap(([book, chapters]) =>
    chapters.map((chapter) => ({ book, chapter, verse: 1 })),
  );
  return { day: i + 1, label, refs };
}

/** A whole chapter goes without its verses. */
export function formatRef({ book, chapter, verse, endVerse = verse }: PlanRef): string {
  if (verse === 1 && endVerse === 1) return `${book} ${chapter}`;
  return `${book} ${chapter}:${verse}${endVerse === verse ? "" : `-${endVerse}`}`;
}
