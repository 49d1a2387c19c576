// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { hostPassHeader } from "#common/operations/host-socket.ts";
import { hostPass, takeHostPass } from "./host-pass.ts";

afterEach(() => void vi.unstubAllGlobals());

it("keeps its pass when a link brings one that the host doesn't know", async () => {
  // This host knows one pass, "good", and answers 403 to the rest.
  vi.stubGlobal("fetch", async (_path: string, { headers }: RequestInit) => new Response(null, { status: new Headers(headers).get(hostPassHeader) === "good" ? 204 : 403 }));
  for (const pass of ["good", "a page's own"]) {
    // The second pass is refused, so it may not replace the first, yet it has to vanish from the
    // address just the same.
    location.hash = `#pass=${pass}`;
    await takeHostPass();
  }
  expect([hostPass(), location.hash]).toEqual(["good", ""]);
});

it("keeps the pass of an address that was opened while the host started anew", async () => {
  // The first request fails as with no host there; the second, after a pause, is answered.
  const fetch = vi.fn(async () => new Response(null, { status: 204 })).mockRejectedValueOnce(new TypeError("Failed to fetch"));
  vi.stubGlobal("fetch", fetch);
  location.hash = "#pass=new";
  await takeHostPass();
  expect(hostPass()).toBe("new");
});
