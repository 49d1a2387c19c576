/*
 * Runs the asset, file and plan operations together on a real temporary folder and an in-memory
 * database. Each test starts with one freshly created project, and the families share its data, so
 * a project made through one is known to the others. The tests follow references from adding to
 * deleting, compare a backup's contents with the folder, and check which plan counts as the active
 * one.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { strFromU8, unzipSync } from "fflate";
import { beforeEach, expect, test } from "vitest";
import { openDatabase } from "../data/database.ts";
import { planFamily } from "../plans/plan-family.ts";
import { planStateFamily } from "../plans/plan-state-family.ts";
import { projectAssetFamily } from "./project-asset-family.ts";
import { projectFileFamily } from "./project-file-family.ts";

let path: string;
let folder: string;
let projectId: string;
let data: Parameters<typeof projectFileFamily>[0];
let assets: ReturnType<ReturnType<typeof projectAssetFamily>>;

beforeEach(async () => {
  // The temporary folder may itself lie behind a link, as on a Mac, while paths inside a project
  // are checked against real ones.
  path = realpathSync(mkdtempSync(join(tmpdir(), "daravor-assets-")));
  data = { path, database: openDatabase(":memory:").database };
  assets = projectAssetFamily(data, join(path, "downloads"))();
  const created = await projectFileFamily(data)().projectsCreate({ name: "Tea Shop" });
  if (!created.ok) throw new Error(created.error);
  // The parentheses make this an assignment to the outer variables; a bare brace would begin a
  // block.
  ({ path: folder, id: projectId } = created.project);
  // Vitest runs a function returned from beforeEach as the clean-up after the test.
  return () => rmSync(path, { recursive: true, force: true });
});

test("references are files of the project until they are deleted", async () => {
  const request = { projectId, projectPath: folder, title: "Shelf", mediaType: "image", fileName: "../our (new) shelf.png" };
  // The byte 255 never occurs in UTF-8, so a detour through text would change the content and fail
  // the comparison below.
  const added = await assets.projectsAddReferenceAsset({ ...request, dataUrl: `data:image/png;base64,${Buffer.from([1, 2, 255]).toString("base64")}` });
  if (!added.ok) throw new Error(added.error);
  const { id, relativePath } = added.asset as { id: string; relativePath?: string };
  expect(relativePath).toMatch(/^docs\/references\/ref_\d+_\.\._our_new_shelf\.png$/);
  expect([...readFileSync(join(folder, String(relativePath)))]).toEqual([1, 2, 255]);
  expect(added.asset).toMatchObject({ projectId, title: "Shelf", mimeType: "image/png", fileSizeBytes: 3 });

  // Neither data nor text is given here, so the content has no bytes.
  expect(await assets.projectsAddReferenceAsset(request)).toEqual({ ok: false, error: '"Shelf" is empty.' });
  expect(await assets.projectsAddReferenceAsset({ ...request, dataUrl: "http://127.0.0.1/" })).toMatchObject({ ok: false });
  // The data folder holds the project but isn't one itself.
  expect(await assets.projectsAddReferenceAsset({ ...request, textContent: "x", projectPath: path })).toMatchObject({ ok: false });
  // An incomplete id succeeds without deleting anything, which the next line proves.
  await assets.projectsDeleteReferenceAsset({ projectPath: folder, assetId: "ref" });
  expect(existsSync(join(folder, String(relativePath)))).toBe(true);
  expect(await assets.projectsDeleteReferenceAsset({ projectPath: folder, assetId: id })).toEqual({ ok: true });
  expect(readdirSync(join(folder, "docs/references"))).toEqual([]);
});

test("a backup holds record, chats and files, but no keys, nothing that git ignores and nothing from outside", async () => {
  mkdirSync(join(folder, "src"));
  // Each file stands for one case. "dist" is ignored by the project's own list and ".env" by the
  // exclude file written at creation, so neither gets as far as the key check. "server.pem" is
  // listed by git and only then held back, which is why the message names it alone. The accent
  // shows that names arrive unquoted, and 400,000 bytes are more than a read stream gives in one
  // piece by default.
  const files = {
    ".gitignore": "dist\n", "dist": "made", ".env": "KEY=x", ".env.example": "KEY=", "server.pem": "key", "src/tée.ts": "export {};", "empty.txt": "",
    "large.txt": "tea ".repeat(100_000),
  };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  writeFileSync(join(path, "private"), "mine");
  // The link lies in the folder but leads outside. The export looks at the link itself, finds no
  // regular file and passes it over.
  symlinkSync(join(path, "private"), join(folder, "link"));
  const exported = await assets.projectsExportBackup({ project: { id: projectId, name: "Tea Shop", path: folder }, sessions: [{ id: "s1" }] });
  expect(exported).toMatchObject({ ok: true, message: expect.stringContaining("Left out, because they hold keys: server.pem.") });
  const [name = ""] = readdirSync(join(path, "downloads"));
  expect(name).toMatch(/^tea-shop-backup-\d{4}-\d\d-\d\d\.zip$/);
  const archive = Object.fromEntries(Object.entries(unzipSync(readFileSync(join(path, "downloads", name)))).map(([file, content]) => [file, strFromU8(content)]));
  // The plan files made with the project are taken out, so the exact list below needn't name them.
  const packed = Object.keys(archive).filter((file) => !/[A-Z]+\.md$/.test(file)).toSorted();
  expect(packed).toEqual(
    ["chats.json", "files/.env.example", "files/.gitignore", "files/empty.txt", "files/large.txt", "files/src/tée.ts", "project.json"],
  );
  expect(archive).toMatchObject({ "files/large.txt": files["large.txt"], "files/empty.txt": "", "chats.json": expect.stringContaining("s1") });
  expect(Object.keys(archive)).toContain("files/MASTER_PLAN.md");
});

test("tells how the project's plans stand at this moment", async () => {
  // The request names a file that is no plan; the answer is still expected to come from the master
  // plan.
  const read = () => planStateFamily(data)().projectReadFreshPlanState({ projectPath: folder, masterPlanFile: ".env" });
  writeFileSync(join(folder, "MASTER_PLAN.md"), "# By hand\nPassword: Hb4nYc9sGd1J");
  const masterPlan = { ok: true, masterPlanFile: "MASTER_PLAN.md", masterPlanExcerpt: "# By hand\nPassword: •••" };
  // No plan is saved yet, so the answer has none of the fields about an active one.
  expect(await read()).toEqual(masterPlan);

  const plans = planFamily(data)();
  const save = (planId: string, status: "approved" | "completed", updatedAt: number) => {
    const revision = { version: 1, markdown: `# ${planId}`, changeSummary: "", source: "agent" as const, createdAt: 1, checklist: [], comments: [] };
    const head = {
      planId, sessionId: "s", companyEntityId: "tea", projectPath: folder, title: planId, version: 1, status, riskTier: "low" as const,
      requiresApproval: false, topBullets: [], totalSteps: 0, completedSteps: 0, canUndo: false, canRedo: false, createdAt: 1, updatedAt, pinnedInvariants: [],
    };
    return plans.plansSave({ companyEntityId: "tea", planId, head, revisions: [1], undoneRevisions: [], changed: [revision], basedOn: 0 });
  };
  // The completed plan has the latest time, 3, and must still not be chosen. Of the two approved
  // ones, the later, with 2 against 1, wins.
  await save("plan_old", "approved", 1);
  await save("plan_open", "approved", 2);
  await save("plan_done", "completed", 3);
  expect(await read()).toEqual({
    ...masterPlan, activePlanId: "plan_open", activePlanSubtreeExcerpt: "# plan_open", canonicalPlanMirrorPath: ".daravor/plans/plan_open.md",
    activeWorkspacePlan: { title: "plan_open", status: "approved" },
  });
});
