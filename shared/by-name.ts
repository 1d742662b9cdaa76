/** Puts names into the order of the user's language. All lists "by name" compare with this. */
export const compareByName = new Intl.Collator().compare;
