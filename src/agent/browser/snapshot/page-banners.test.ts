// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { buildAccountCheckBanner } from "./page-banners.ts";
import type { PageReading } from "./page-reading.ts";

// The text is the same in each row, so address and status alone decide: a 403 is enough on an
// ordinary site, while with a 200 it takes a work portal.
it.each([
  ["https://desk.test/tickets/7", 200, false],
  ["https://console.cloud.google.com/apis", 200, true],
  ["https://desk.test/tickets/7", 403, true],
])("%s with status %i tells in its text who may not see it: %s", (url, httpStatus, isTold) => {
  const text = "I am signed in as zoe@cafe.test, and read: you need additional access.";
  // Short and without fields, as a page that turns someone away would be.
  const page = { url, httpStatus, title: "Help", text, elements: [] } as unknown as PageReading;
  expect(buildAccountCheckBanner(createDockedBrowserAgent(), page) !== "").toBe(isTold);
});
