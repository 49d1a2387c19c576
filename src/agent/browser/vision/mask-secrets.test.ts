// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";
import { maskSecrets } from "./mask-secrets.ts";

const mask = (picture: string, isMasked: boolean) => maskSecrets(picture, isMasked, "sk_live_\\w+");

test("of two pictures at once, neither uncovers what the other one hides", () => {
  document.body.innerHTML = '<input name="code" value="4711"><input name="town" value="Waco"><p>Your key: <code>sk_live_4711</code></p>';
  expect(mask("unread", true)).toBeNull();
  mask("unread", false);

  (globalThis as PageWorld).daravorKit = { isSecret: (field) => field.getAttribute("name") === "code" } as PageWorld["daravorKit"];
  const steps = [["step", true], ["model", true], ["step", false], ["model", false]] as const;
  expect(steps.map(([picture, isMasked]) => mask(picture, isMasked))).toEqual([2, 2, 2, 0]);
});
