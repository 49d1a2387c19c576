// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";
import { maskSecrets } from "./mask-secrets.ts";

test("of two pictures at once, neither uncovers what the other one hides", () => {
  document.body.innerHTML = '<input name="code" value="4711"><input name="town" value="Waco">';
  expect(maskSecrets("unread", true)).toBeNull();
  maskSecrets("unread", false);

  (globalThis as PageWorld).daravorKit = { isSecret: (field) => field.getAttribute("name") === "code" } as PageWorld["daravorKit"];
  const steps = [["step", true], ["model", true], ["step", false], ["model", false]] as const;
  expect(steps.map(([picture, isMasked]) => maskSecrets(picture, isMasked))).toEqual([1, 1, 1, 0]);
});
