const NUMERALS = [
  [50, "L"],
  [40, "XL"],
  [10, "X"],
  [9, "IX"],
  [5, "V"],
  [4, "IV"],
  [1, "I"],
] as const;

/** A number as people count chapters, up to the last one that is to be written so: "IV", then "51". */
export function toRoman(number: number, last = 50): string {
  if (!Number.isInteger(number) || number < 1 || number > Math.min(last, 50)) return String(number);
  let text = "";
  let rest = number;
  for (const [value, numeral] of NUMERALS) {
    text += numeral.repeat(rest / value);
    rest %= value;
  }
  return text;
}
