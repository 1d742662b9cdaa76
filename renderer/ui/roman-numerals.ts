const ROMAN = "I II III IV V VI VII VIII IX X XI XII XIII XIV XV XVI XVII XVIII XIX XX".split(" ");

/** The numeral of a place in a list that counts from 0. Behind the twentieth it is a plain number. */
export function toRoman(position: number): string {
  return ROMAN[position] ?? String(position + 1);
}
