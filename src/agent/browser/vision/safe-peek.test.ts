/*
 * Checks when takeSafePeek hands out a picture and when it gives a reason instead. hideSecrets is
 * mocked, so a row's counts are what its calls return in order: one before the capture, one after
 * it. The row's page part overrides fields of a plain agent whose address is local.
 */
import { expect, it, vi } from "vitest";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { hideSecrets } from "./hide-secrets.ts";
import { takeSafePeek } from "./safe-peek.ts";

vi.mock("./hide-secrets.ts", () => ({ hideSecrets: vi.fn() }));

/**
 * 400 base64 characters stand for 400 * 3 / 4 = 300 bytes, the sizeBytes of the first row.
 */
const picture = `data:image/png;base64,${"A".repeat(400)}`;

it.each([
  ["a page with its secrets hidden", {}, [2, 2], { ok: true, dataUrl: picture, sizeBytes: 300 }],
  ["no page whose secrets can't be hidden", {}, [null, null], { ok: false, reason: "its secrets can't be hidden" }],
  ["no page that has loaded anew in the meantime", {}, [2, null], { ok: false, reason: "its secrets can't be hidden" }],
  ["no page that can't be read", { refreshPageFacts: async () => "It is closed." }, [], { ok: false, reason: "It is closed." }],
  ["no page of the web", { currentUrl: "https://shop.test/" }, [0, 0], { ok: false, reason: "its secrets can't be hidden" }],
])("shows %s", async (_, page, counts, answer) => {
  const show = vi.fn(async () => {});
  for (const count of counts) vi.mocked(hideSecrets).mockResolvedValueOnce({ count, show });
  const view = { capturePage: async () => ({ toDataURL: () => picture }) };
  const agent = { currentUrl: "http://localhost:5173/", refreshPageFacts: async () => "", getActiveWebview: () => view, ...page };
  expect(await takeSafePeek(agent as unknown as DockedBrowserAgent)).toEqual(answer);
  // Each hiding is undone once, even when no picture is given. The row without counts ends at the
  // failed reading, before anything is hidden.
  expect(show).toHaveBeenCalledTimes(counts.length);
});
