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

/** Strong's number in its usual form: "h430" is "H0430". Any other text stays as it is. */
export function padStrongId(id: string): string {
  const [, letter = "", digits = ""] = /^([HG])0*(\d+)$/i.exec(id) ?? [];
  return letter === "" ? id : letter.toUpperCase() + digits.padStart(4, "0");
}
