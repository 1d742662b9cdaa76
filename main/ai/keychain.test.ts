/*
 * Tries the keychain against a real keyring service where there is one, and on Linux against a bus
 * address that leads nowhere. The address is set through the environment, which is put back after
 * each test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { hasKeyring, startKeyring } from "../../test/harness/keyring";
import { Keychain, KeychainUnavailableError } from "./keychain";

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test.runIf(hasKeyring)("keeps a secret in the system's keychain, and removes it", async () => {
  const { DBUS_SESSION_BUS_ADDRESS } = await startKeyring();
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", DBUS_SESSION_BUS_ADDRESS);
  const keychain = new Keychain("QuillmarshTest", "no keychain");
  expect(await keychain.getSecret("a")).toBeNull();
  await keychain.setSecret("a", "geheim–🔑");
  await keychain.setSecret("b", "other");
  // A second object with the same service name finds the secret, so it is kept by the system and
  // not by the object.
  const reopened = new Keychain("QuillmarshTest", "no keychain");
  expect(await reopened.getSecret("a")).toBe("geheim–🔑");
  await reopened.deleteSecret("a");
  // Deleting an account that is already gone must not fail.
  await reopened.deleteSecret("a");
  expect([await keychain.getSecret("a"), await keychain.getSecret("b")]).toEqual([null, "other"]);
});

test.runIf(process.platform === "linux")("says once in the log that there is none", async () => {
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const keychain = new Keychain("QuillmarshTest", "no keychain");
  await expect(keychain.setSecret("a", "geheim")).rejects.toThrow(KeychainUnavailableError);
  await expect(keychain.check()).rejects.toThrow(/^Secure credential storage is unavailable\. /);
  // Two calls failed but one warning came, since the object remembers that it has warned.
  expect(warn.mock.calls).toEqual([["no keychain", expect.any(KeychainUnavailableError)]]);
});
