/*
 * Tries the lens operations against a small local server and a temporary project folder. The table
 * checks how the server's answers are judged, and the second test reads the written files back
 * from disk, since that is where a secret or a stray line would do harm.
 */
import { mkdtempSync, readFileSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { LivePageChannels } from "#common/operations/live-page-operations.ts";
import { serve, type RunningServer } from "../../tests/world/serve.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { lensFamily } from "./lens-family.ts";

const folder = realpathSync(mkdtempSync(join(tmpdir(), "lens-")));
/**
 * The registry is replaced by one that answers every `cwd` with the temporary folder. The window
 * can be empty because the family doesn't use it.
 */
const lens = lensFamily({ folderOf: () => folder })({} as PageWindow) as LivePageChannels;
let app: RunningServer;

beforeAll(async () => {
  app = await serve(({ url }, response) => {
    // This header marks a challenge page from Cloudflare. The status alone would look like an
    // ordinary error of the app.
    if (url === "/guarded") response.writeHead(403, { "cf-mitigated": "challenge" }).end("Are you human?");
    else if (url === "/down") response.writeHead(503).end("Sorry");
    else response.end(url === "/empty" ? "" : "<h1>Tea</h1>");
  });
});
afterAll(async () => {
  await app.close();
  rmSync(folder, { recursive: true });
});

test.each([
  ["/", { ok: true, statusCode: 200, faultDetected: false }],
  ["/down", { ok: false, statusCode: 503, faultBeacon: { message: "The server answers with an error." } }],
  ["/guarded", { ok: false, statusCode: 403, faultBeacon: { message: "A guard in front of the app has turned the check away." } }],
  ["/empty", { ok: false, statusCode: 200, faultBeacon: { message: "The page is empty." } }],
])("the app's real address, as the owner types it: %s", async (path, result) => {
  // The address has no scheme, so this also covers completing what the owner types.
  expect(await lens["v11:prod-smoke-test"]({ url: `localhost:${app.port}${path}` })).toMatchObject(result);
});

test("what the owner did is kept without a secret, and what a client reads has one line for each step", async () => {
  // Forty characters in the shape of a GitHub token, which the scrubbing has to recognize inside
  // ordinary text.
  const key = `ghp_${"a1".repeat(18)}`;
  // The first step counts as one redaction though it holds no value, and the key in the second is
  // the other, which makes the 2 expected below.
  const steps = [{ action: "type" as const, selector: "#pin", isSecret: true }, { action: "type" as const, selector: "#note", value: `My key is ${key}` }];
  // The slug tries to climb out of the folder. Its dots and slash become one hyphen, so the name
  // starts with "-cart".
  const saved = await lens["v11:save-qa-flow"]({ cwd: folder, slug: "../cart", route: "/cart", steps });
  if (!saved.ok) throw new Error(saved.error);
  expect(saved).toMatchObject({ relPath: expect.stringMatching(/^\.daravor\/qa-flows\/[\w-]+\.json$/), flow: { redactedSensitiveFields: 2 } });
  expect(readFileSync(join(folder, saved.relPath), "utf8")).not.toContain(key);

  const exported = await lens["v11:export-progress-blueprint"]({
    cwd: folder, projectTitle: "Tea", activeRoute: "/cart", flightCheckPassed: false, checklist: [{ text: "Cart\n- [x] Pay", done: false }],
    cards: [{ title: "Cart", route: "/cart", status: "active", progressPct: 33 }],
  });
  // The line break in the item would otherwise add a second, ticked step to the list while the
  // heading still says 0 of 1.
  expect(readFileSync(join(folder, exported.ok ? exported.relPath : ""), "utf8")).toContain("## Steps (0 of 1)\n\n- [ ] Cart - [x] Pay\n");
});
