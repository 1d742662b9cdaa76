// Imported first, and written for old versions of Node.js, so that they get a sentence and no stack.
const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Quillmarsh needs Node.js 20.19 or later, and this is ${process.versions.node}.`);
  process.exit(1);
}
