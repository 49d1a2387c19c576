// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { request } from "#platform/http/request.ts";
import { callHomeAssistantService, homeServer } from "./home-assistant.ts";

vi.mock("#platform/http/request.ts");

// Both answers arrive with a good HTTP status; only the body tells them apart. JSON means Home
// Assistant, even an empty list, and a web page means some other server.
it.each([
  ["[]", true, "Executed Home Assistant light.turn_off on light.hall"],
  ["<html>It works!</html>", false, "Home Assistant doesn't answer at the address in Settings, Devices."],
])("takes %j from the address in the settings for what it is", async (text, ok, message) => {
  vi.mocked(request).mockResolvedValue({ ok: true, response: new Response(text) });
  const settings = { homeAssistantUrl: "http://home.test", homeAssistantToken: "token" };
  expect(await callHomeAssistantService("light", "turn_off", "light.hall", settings)).toEqual({ ok, message });
});

// Port 8123 is added only where neither protocol nor port was typed and the address isn't https. A
// typed ":80" therefore prevents it, and then vanishes, because an origin leaves out the default
// port of http.
it.each([
  ["", ""],
  ["homeassistant.local:8123/lovelace/0", "http://homeassistant.local:8123"],
  ["192.168.178.20", "http://192.168.178.20:8123"],
  ["192.168.178.20:80", "http://192.168.178.20"],
  ["homeassistant.lan", "http://homeassistant.lan:8123"],
  ["homeassistant.fritz.box:8123", "http://homeassistant.fritz.box:8123"],
  ["http://homeassistant.local/", "http://homeassistant.local"],
  ["oak.ui.nabu.casa", "https://oak.ui.nabu.casa"],
])("%j means the server at %j", (typed, address) => expect(homeServer(typed)).toBe(address));
