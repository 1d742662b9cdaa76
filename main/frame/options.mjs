/**
 * What a launch may read options from. Behind "--" stand only files and links: a link comes from
 * anywhere, and may look like an option.
 * @param {string[]} args
 */
export function optionsOf(args) {
  const end = args.indexOf("--");
  return end < 0 ? args : args.slice(0, end);
}
