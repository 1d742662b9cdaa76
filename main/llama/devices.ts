/*
 * Learns from llama-server itself what it can compute on, as a list of devices, a backend's name
 * and a guess whether there is a GPU. The program is found, run once with its listing option, and
 * all that it prints goes to the parser, which reads the device lines first and falls back on the
 * log lines. An error on the way is caught and handed back as the `error` text, so callers needn't
 * handle a rejection.
 */
import type { LlamaDeviceState } from "../../shared/llama";
import { endOf, startProcess } from "../local-models/processes";
import type { EngineProgram } from "../local-models/programs";
import { buildLlamaEnv, getLlamaEngineStatus, resolveLlamaBinary } from "./launching";
import { server } from "./server";

const LISTING_TIMEOUT_MS = 10_000;

/**
 * Fits a device's name, any number and the colon: `CUDA0:`, and by `rocm?` both `ROC0:` and
 * `ROCm0:`, but not `BLAS:` or `CPU:`.
 */
const GPU_LINE_RE = /^(mtl|cuda|vulkan|kompute|hip|rocm?|sycl|opencl|d3d|metal)\d*:/i;
const GPU_LOG_RE =
  /ggml_(metal|cuda|vulkan|hip|kompute|sycl|opencl)|loaded (mtl|cuda|vulkan|hip|sycl|opencl)/i;

/** What a GPU's line may begin with, and what its log lines may hold. */
const GPU_BACKENDS: { name: string; line: RegExp; log?: RegExp }[] = [
  { name: "Metal", line: /^(mtl|metal)/i, log: /ggml_metal|loaded mtl/i },
  { name: "CUDA", line: /^cuda/i, log: /ggml_cuda|loaded cuda/i },
  { name: "Vulkan", line: /^vulkan/i, log: /ggml_vulkan|loaded vulkan/i },
  { name: "ROCm/HIP", line: /^(hip|roc)/i, log: /ggml_hip|loaded hip/i },
  { name: "SYCL", line: /^sycl/i, log: /ggml_sycl|loaded sycl/i },
  { name: "OpenCL", line: /^opencl/i, log: /ggml_opencl|loaded opencl/i },
  { name: "Direct3D", line: /^d3d/i },
];

/** What the model server can compute on just now. A failure is part of the answer. */
export async function getDeviceState(): Promise<LlamaDeviceState> {
  try {
    const engine = await getLlamaEngineStatus();
    if (!engine.available) throw new Error(engine.reason);
    const program = await resolveLlamaBinary();
    if (!program) throw new Error("llama-server binary could not be located.");
    const found = parseLlamaDeviceListOutput(await runLlamaListDevices(program));
    // A server that fell back to the CPU overrules the label alone; the devices found stay in the
    // answer.
    const isOnCpu = server.state.kind === "ready" && server.launchProfile === "cpu-fallback";
    return isOnCpu ? { ...found, activeBackend: "CPU fallback" } : found;
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    return { devices: [], gpuLikelyAvailable: false, error: message };
  }
}

/** The program's own list of devices, with its log lines. */
async function runLlamaListDevices(program: EngineProgram): Promise<string> {
  const env = buildLlamaEnv(program.libraryFolder);
  const child = startProcess(program.path, ["--list-devices"], env);
  let output = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream.on("data", (text: string) => {
      output += text;
    });
  }
  const timer = setTimeout(() => child.kill("SIGKILL"), LISTING_TIMEOUT_MS);
  try {
    const exitCode = await endOf(child);
    // `killed` is set once `kill` has sent its signal, so a timeout is told apart from a failure
    // of the program's own.
    if (child.killed) throw new Error("llama-server --list-devices timed out");
    if (exitCode === 0) return output;
    throw new Error(output.trim() || `llama-server --list-devices exited ${exitCode}`);
  } finally {
    clearTimeout(timer);
  }
}

export function parseLlamaDeviceListOutput(output: string): LlamaDeviceState {
  const lines = output.split(/\r?\n/).flatMap((line) => line.trim() || []);
  const title = lines.findIndex((line) => /^available devices:/i.test(line));
  // Without the title nothing counts as a device, and `(none)` falls out as it has no name before
  // a colon.
  const devices = title < 0 ? [] : lines.slice(title + 1).filter((line) => /^[\w.-]+:/.test(line));
  const log = lines.join("\n");
  const activeBackend = inferBackend(devices, log);
  return {
    devices,
    ...(activeBackend && { activeBackend }),
    gpuLikelyAvailable: devices.some((line) => GPU_LINE_RE.test(line)) || GPU_LOG_RE.test(log),
  };
}

function inferBackend(devices: readonly string[], log: string): string | undefined {
  const gpu = devices.find((line) => GPU_LINE_RE.test(line));
  if (gpu) {
    // `Kompute0: Arc` passes the test for GPU lines but has no entry in the table, so it is named
    // by what stands before its colon, `Kompute0`.
    return GPU_BACKENDS.find(({ line }) => line.test(gpu))?.name ?? gpu.slice(0, gpu.indexOf(":"));
  }
  // When the log names several, the table's order decides: Metal comes before CUDA.
  const named = GPU_BACKENDS.find((backend) => backend.log?.test(log));
  if (named) return named.name;
  if (devices.some((line) => /^blas:/i.test(line))) return "BLAS/CPU";
  return devices.some((line) => /^cpu/i.test(line)) ? "CPU" : undefined;
}
