/** Puts names into the order of the user's language, "Psalm 9" before "Psalm 10". All lists "by name" compare with this. */
export const compareByName = new Intl.Collator(undefined, { numeric: true }).compare;
