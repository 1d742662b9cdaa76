/** What a lexicon says about one Hebrew or Greek word. */
export interface LexiconEntry {
  /** Strong's number, such as "H0430". */
  id: string;
  word: string;
  /** The word in Latin letters. */
  translit: string;
  /** The meaning in a few words. */
  gloss: string;
  /** The longer definition. */
  def?: string;
  /** "hbo" is Hebrew, written from right to left; anything else is read as Greek. */
  lang: string;
}

export interface LexiconInfo {
  id: string;
  /** Left out when the lexicon's file gives none. */
  name?: string;
  source: "installed";
  ready: true;
  entryCount: number;
}
