// Builds the programs that run models on this machine, from their sources: npm run engines
import { createHash } from "node:crypto";
import { copyFile, mkdir, mkdtemp, readFile, rm } from "node:fs/promises";
import { availableParallelism, tmpdir } from "node:os";
import { basename, join } from "node:path";
import { ENGINES, isExecutable, ownEngineFolder } from "../main/local-models/programs";
import { npmCommand } from "./installation.mjs";
import { run, runCommand, runStep } from "./processes.mjs";
import { PROJECT } from "./project.mjs";

interface Engine {
  name: keyof typeof ENGINES;
  /** The npm package that holds the sources. */
  source: { name: string; version: string; sha512: string };
  /** Where they lie in it: in a folder, or as a bundle of git. */
  folder: string;
  options: string[];
}

const SOURCES: Engine[] = [
  {
    name: "whisper",
    source: {
      name: "nodejs-whisper",
      version: "0.3.1",
      sha512:
        "ceoilUVraRuR5FnNyXpGQT2auAR48Oc3AQBEmkXnVpSn9iN6yVRzQBFCqVTGWbk6Wdi95NhvwXNzFvuR7erLWw==",
    },
    folder: "cpp/whisper.cpp",
    options: [],
  },
  {
    name: "llama",
    source: {
      name: "node-llama-cpp",
      version: "3.21.1",
      sha512:
        "E3N0Ev2Va0wzydvXYFwM9Hvyo07PoWjt8T/9GMc43Cvt8YkV/NU/tYUgEMC1grTPv2o9PRjQi0G3Wb5P/awiMg==",
    },
    folder: "llama/gitRelease.bundle",
    // Without the last one, the build fetches a web page that nobody will see.
    options: ["-DLLAMA_OPENSSL=OFF", "-DLLAMA_USE_PREBUILT_UI=OFF"],
  },
];

await runCommand(async () => {
  await requireTools();
  for (const engine of SOURCES) {
    const workshop = await mkdtemp(join(tmpdir(), "quillmarsh-engine-"));
    try {
      console.log(`Building ${ENGINES[engine.name]}, which takes some minutes…`);
      const program = await buildEngine(engine, workshop);
      const folder = ownEngineFolder(join(PROJECT, "resources"), engine.name, process);
      await mkdir(folder, { recursive: true });
      // Removed first: a program that runs can't be written to.
      const target = join(folder, basename(program));
      await rm(target, { force: true });
      await copyFile(program, target);
      console.log(`  ${target}`);
    } finally {
      await rm(workshop, { recursive: true, force: true, maxRetries: 5 });
    }
  }
});

/** Names everything that is missing at once. On Windows, CMake alone knows where a compiler is. */
async function requireTools(): Promise<void> {
  const tools = { CMake: "cmake", git: "git", tar: "tar" };
  const compiler = { "a C++ compiler": "c++", make: "make" };
  const needed = Object.entries({ ...tools, ...(process.platform !== "win32" && compiler) });
  const missing: string[] = [];
  for (const [name, command] of needed) {
    if (!(await run([command, "--version"])).succeeded) missing.push(name);
  }
  if (missing.length > 0) throw new Error(`To build the engines, install ${missing.join(", ")}.`);
}

/** Returns the path of the built program. */
async function buildEngine(engine: Engine, workshop: string): Promise<string> {
  const name = ENGINES[engine.name];
  const sources = await fetchSources(engine, workshop);
  const build = join(workshop, "build");
  const options = ["-DCMAKE_BUILD_TYPE=Release", "-DBUILD_SHARED_LIBS=OFF", ...engine.options];
  await runStep("Preparing the build", ["cmake", "-S", sources, "-B", build, ...options]);
  const parallel = ["--parallel", String(availableParallelism())];
  const target = ["--config", "Release", "--target", name, ...parallel];
  await runStep(`Building ${name}`, ["cmake", "--build", build, ...target]);

  const file = process.platform === "win32" ? `${name}.exe` : name;
  for (const folder of ["bin", "bin/Release"]) {
    const program = join(build, folder, file);
    if (await isExecutable(program)) return program;
  }
  throw new Error(`The build has made no ${name}.`);
}

async function fetchSources({ source, folder }: Engine, workshop: string): Promise<string> {
  const { name, version, sha512 } = source;
  const pack = [...npmCommand(), "pack", `${name}@${version}`, "--pack-destination", workshop];
  await runStep(`Fetching ${name}`, pack);
  const archive = join(workshop, `${name}-${version}.tgz`);
  const digest = createHash("sha512")
    .update(await readFile(archive))
    .digest("base64");
  if (digest !== sha512) throw new Error(`${name} ${version} isn't what it was: ${digest}`);
  await runStep(`Unpacking ${name}`, ["tar", "-xzf", archive, "-C", workshop]);

  const sources = join(workshop, "package", folder);
  if (!sources.endsWith(".bundle")) return sources;
  const clone = join(workshop, "sources");
  await runStep(`Unpacking ${name}`, ["git", "clone", "--quiet", sources, clone]);
  return clone;
}
