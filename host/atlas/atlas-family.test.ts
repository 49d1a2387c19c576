import { appendFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AtlasOperations } from "#common/operations/atlas-operations.ts";
import { copyProject } from "../../tests/world/projects/copy-project.ts";
import { openDatabase } from "../data/database.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { AppMaps } from "./app-maps.ts";
import { atlasFamily } from "./atlas-family.ts";
import { Followers } from "./changes/followers.ts";

let place: string;
let shop: string;
let followers: Followers;
/**
 * Windows opened in one test belong to the same family, so what one does can reach the other.
 */
let open: () => { atlas: AtlasOperations; told: unknown[]; close: () => void };

beforeEach(() => {
  place = realpathSync(mkdtempSync(join(tmpdir(), "daravor-atlas-")));
  shop = copyProject("router-shop", join(place, "shop"));
  const projects = new ProjectRegistry(openDatabase(":memory:").database, join(place, "data"));
  // Without this the shop is no known project, and following it would be refused as it is for
  // `place` below.
  projects.openFolder(shop);
  const maps = new AppMaps();
  followers = new Followers();
  const family = atlasFamily({ maps, followers, projects, keptPlansFolder: join(place, "kept") });
  open = () => {
    const told: unknown[] = [];
    const closed: (() => void)[] = [];
    const window: PageWindow = {
      id: "", sendPicture: () => false,
      sendEvent: (name, detail) => void told.push([name, detail]),
      onClosed: (listener) => {
        closed.push(listener);
        // The function for taking a listener back does nothing here; listeners stay until `close`
        // calls them all.
        return () => {};
      },
    };
    return { atlas: family(window) as AtlasOperations, told, close: () => closed.forEach((listener) => listener()) };
  };
});
afterEach(() => {
  // Stops the watching before the watched folder is deleted.
  followers.close();
  rmSync(place, { recursive: true, force: true });
});

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

test("tells a window of changes in the project that it shows, and of no others", async () => {
  const { atlas, told, close } = open();
  const other = open();
  // Made before the following starts, so that only the file written into it later is put to the
  // test.
  mkdirSync(join(shop, "dist"));
  await atlas.atlasFollow({ cwd: shop });
  await wait(200);
  appendFileSync(join(shop, "dev.log"), "GET /cart");
  writeFileSync(join(shop, "dist/page.js"), "");
  // An absence can't be waited for, so this gives an unwanted event ample time to arrive.
  await wait(600);
  expect(told).toEqual([]);

  mkdirSync(join(shop, "src/new/deep"), { recursive: true });
  writeFileSync(join(shop, "src/new/deep/Tea.tsx"), "export {}");
  const changed = ["onAtlasChanged", { cwd: shop }];
  // Two new folders and a file come as a single event.
  await vi.waitFor(() => expect(told).toEqual([changed]), 2_000);
  // The new folder is watched as well, and a folder that comes anew under its name.
  appendFileSync(join(shop, "src/new/deep/Tea.tsx"), "\n");
  await vi.waitFor(() => expect(told).toEqual([changed, changed]), 2_000);
  rmSync(join(shop, "src/new"), { recursive: true });
  mkdirSync(join(shop, "src/new"));
  await vi.waitFor(() => expect(told).toHaveLength(3), 2_000);
  writeFileSync(join(shop, "src/new/Cups.tsx"), "");
  await vi.waitFor(() => expect(told).toHaveLength(4), 2_000);

  // Calls the listeners that the family left with this window, after which a further change must
  // not reach it.
  close();
  writeFileSync(join(shop, "src/new/More.tsx"), "");
  await wait(600);
  expect(told).toHaveLength(4);
  expect(other.told).toEqual([]);
  // `place` holds the shop but lies in no project itself.
  await expect(atlas.atlasFollow({ cwd: place })).rejects.toThrow("no folder in a project");
});

test("saves a plan without secrets, keeps the text before, and never writes over what is newer", async () => {
  const { atlas } = open();
  const plan = join(shop, "ARCHITECTURE.md");
  writeFileSync(plan, "# Old\r\n");
  // Makes the plan far older than `MASTER_PLAN.md`, which brings up the warning. Its number of
  // days grows with the calendar, so it is matched by a pattern.
  utimesSync(plan, 1, 1);
  const read = async () => {
    const answer = await atlas.atlasReadFourPlans({ cwd: shop });
    return answer.ok ? answer.plans : [];
  };
  // The plan is answered under the name `ARCHITECTURE_PLAN.md`, though its file on disk is called
  // `ARCHITECTURE.md`.
  expect(await read()).toMatchObject([
    { key: "master", exists: true },
    { key: "architecture", fileName: "ARCHITECTURE_PLAN.md", content: "# Old\r\n", driftWarning: expect.stringMatching(/^Last changed \d+ days before MASTER_PLAN\.md\.$/) },
    { key: "truth", exists: false, content: "" }, { key: "theme", exists: false },
  ]);

  const secret = `sk_${"live"}_${"a1B2".repeat(6)}`;
  const save = (content: string, basedOn?: string) => atlas.atlasSaveMasterPlan({ cwd: shop, fileName: "ARCHITECTURE_PLAN.md", content, basedOn });
  // `basedOn` has `\n` where the file has `\r\n`, and the save still goes through: line ends alone
  // don't count as a change.
  expect(await save(`# New\nKey: ${secret}`, "# Old\n")).toMatchObject({ ok: true, dlpRedactionCount: 1, written: { fileName: "ARCHITECTURE.md" } });
  // The saved text takes on the line ends of the file that it replaces.
  expect(readFileSync(plan, "utf8")).toBe("# New\r\nKey: [REDACTED_SECRET_1]");
  expect(readdirSync(shop)).not.toContain("ARCHITECTURE_PLAN.md");
  // Searched at any depth, so the test doesn't depend on how the kept plans are arranged in
  // folders.
  const [kept = ""] = readdirSync(join(place, "kept"), { recursive: true, encoding: "utf8" }).filter((name) => name.endsWith(".md"));
  expect(readFileSync(join(place, "kept", kept), "utf8")).toBe("# Old\r\n");

  // The same `basedOn` is out of date now, since the first save has replaced that text.
  expect(await save("# Mine", "# Old\n")).toMatchObject({ ok: false, error: expect.stringContaining("has changed on disk") });
  expect(readFileSync(plan, "utf8")).toContain("# New");
  expect(await atlas.atlasSaveMasterPlan({ cwd: shop, fileName: "../other.md", content: "" })).toMatchObject({ ok: false });
});

test("writes a theme plan of what the styles hold", async () => {
  const { atlas } = open();
  const request = { cwd: shop, template: "quiet", writeToDisk: true };
  const theme = await atlas.atlasExtractThemePlan(request);
  expect(theme).toMatchObject({ ok: true, scannedFiles: 1, extractedVarCount: 3, extractedColorCount: 4 });
  const text = readFileSync(join(shop, "THEME_GUIDE_PLAN.md"), "utf8");
  expect(text).toContain("| `--color-accent` | `#b4783c` |");
  expect(text).toContain("## Quiet and roomy");
  // Only the template differs from the request that worked, so the refusal is due to its unknown
  // name.
  expect(await atlas.atlasExtractThemePlan({ ...request, template: "loud" })).toMatchObject({ ok: false });
});

test("tells the other windows what is dragged", async () => {
  const [one, other] = [open(), open()];
  const section = { sectionId: "route:/cart", sectionSlug: "cart", sectionTitle: "Cart", route: "/cart", status: "built", files: [] };
  await one.atlas.atlasDragStart(section);
  // The window where the drag began is not told of it.
  expect([one.told, other.told]).toEqual([[], [["onAtlasDragStart", section]]]);
});
