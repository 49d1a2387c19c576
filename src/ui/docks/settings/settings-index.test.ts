// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { findSettings } from "./settings-index.ts";

// Blank text finds nothing, capitals and outer spaces don't matter, and a hyphen parts words as a
// space does. The last two rows differ only in the developer switch.
test.each<[text: string, isDeveloper: boolean, tabs: string[]]>([
  ["  ", true, []],
  [" GEMINI ", false, ["models"]],
  ["oriwen", false, ["assistant"]],
  ["your name", false, ["assistant"]],
  ["MCP", false, ["coding"]],
  ["API keys", false, ["models", "business"]],
  ["NFC", false, ["voice"]],
  ["ChatGPT", false, ["models"]],
  ["voice speed", false, ["voice"]],
  ["voice microphone", false, ["voice"]],
  ["phone number", false, ["business"]],
  ["tickets", false, ["support"]],
  ["backups", false, ["security"]],
  ["API-key", false, ["models", "business"]],
  ["Installed models", false, ["local_brain"]],
  ["network tests", false, []],
  ["network tests", true, ["developer"]],
])("%j with the developer switch %s finds %j", (text, isDeveloper, tabs) => {
  // toEqual compares the order too, so the tabs are expected in the order of the index.
  expect(findSettings(text, isDeveloper).map(({ tabId }) => tabId)).toEqual(tabs);
});
