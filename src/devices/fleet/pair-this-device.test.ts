// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { pairThisDevice } from "./pair-this-device.ts";

afterEach(() => vi.unstubAllGlobals());

it.each([["", "local", "Tower"], ["sk-own", "openai", "gpt-5.4"]])("with the key %j, a phone that answers itself asks %s", async (apiKey, provider, model) => {
  const studio = { deviceId: "tower", deviceName: "Tower", os: "linux", version: "1" };
  vi.stubGlobal("fetch", async () => Response.json({ deviceId: "phone", deviceName: "Phone", token: "t".repeat(20), studio, lanUrls: [], tailscaleUrls: [], tunnelUrl: null }));
  await updateSettings((settings) => ({
    ...settings, activeProvider: "openai", activeModel: "gpt-5.4", providers: { ...settings.providers, openai: { ...settings.providers.openai, apiKey } },
  }));
  expect(await pairThisDevice("secret", "Phone")).toBe("");
  expect(loadSettings()).toMatchObject({ activeProvider: provider, activeModel: model });
});
