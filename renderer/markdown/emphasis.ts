/**
 * The marks of emphasis in a line, in the order in which they are read. One counts where no blank
 * stands between it and the words; a longer run of underscores is a blank to fill in.
 */
export const EMPHASIS: readonly { mark: RegExp; tag: "strong" | "em" }[] = [
  // Words in italics may be among the bold ones, "**Grace and *peace***", or be the same: "***f***".
  { mark: /\*\*(?!\s|\*[^*]+\*{3})((?:[^*]|\*(?![*\s])[^*]+\*)+)(?<!\s)\*\*/g, tag: "strong" },
  { mark: /(?<!__)__(?!\s)([^_]+)(?<!\s)__(?!__)/g, tag: "strong" },
  { mark: /(?<!\*)\*(?!\s)([^*]+)(?<!\s)\*/g, tag: "em" },
  { mark: /(?<!_)_(?!\s)([^_]+)(?<!\s)_/g, tag: "em" },
];
