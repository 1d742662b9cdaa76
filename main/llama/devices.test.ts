/*
 * Each row gives the parser a text as the program may print it and compares the whole result, so a
 * wrong label or flag fails like a lost device.
 */
import { expect, test } from "vitest";
import { parseLlamaDeviceListOutput } from "./devices";

/**
 * The listing comes after a log line and ends its lines with CRLF, so the rows that use it also
 * prove that neither leaks into the devices.
 */
const LISTING = "load_backend: loaded CPU backend\r\nAvailable devices:\r\n";

test.each([
  ["the real listing without a GPU", `${LISTING}  (none)`, [], undefined, false],
  [
    "Metal",
    `${LISTING}  Metal: Apple M2 (8192 MiB)`,
    ["Metal: Apple M2 (8192 MiB)"],
    "Metal",
    true,
  ],
  ["several", `${LISTING}  BLAS: x\n  CUDA0: y`, ["BLAS: x", "CUDA0: y"], "CUDA", true],
  ["Vulkan", `${LISTING}Vulkan1: Radeon`, ["Vulkan1: Radeon"], "Vulkan", true],
  ["Kompute", `${LISTING}Kompute0: Arc`, ["Kompute0: Arc"], "Kompute0", true],
  ["ROCm", `${LISTING}ROCm0: Radeon`, ["ROCm0: Radeon"], "ROCm/HIP", true],
  ["no GPU", `${LISTING}BLAS: x\nCPU: y`, ["BLAS: x", "CPU: y"], "BLAS/CPU", false],
  ["a GPU in the log lines alone", "ggml_cuda_init: found 1", [], "CUDA", true],
  ["a device before the title", "CUDA0: x", [], undefined, false],
])("reads %s", (_what, output, devices, activeBackend, gpuLikelyAvailable) => {
  const backend = activeBackend ? { activeBackend } : {};
  expect(parseLlamaDeviceListOutput(output)).toEqual({ devices, ...backend, gpuLikelyAvailable });
});
