// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { saveMasterPlan } from "./save-master-plan.ts";

it("tells the project's record what has been written, and nothing that hasn't", async () => {
  const checklist = [{ id: "a", step: "Cart", verification: "", status: "pending" }];
  const stored = { id: "tea", name: "Tea", path: "/srv/tea", updatedAt: 5, masterPlanExcerpt: "old", checklist };
  // Reading and saving share this, so a save is seen by the next read.
  let onDisk = "old";
  const offered: Partial<ShellBridge> = {
    projectsGetHub: async () => ({ projects: [stored], activeProjectId: "tea" }),
    projectsSaveHub: async () => ({ ok: true, paths: {} }),
    projectReadFile: async () => onDisk,
    async atlasSaveMasterPlan({ fileName, content, basedOn }) {
      // Refuses a plan that started from another text, and masks a word, so that what is written
      // differs from what was sent.
      if (basedOn !== onDisk) return { ok: false, error: "It has changed." };
      onDisk = content.replace("secret", "•••");
      return { ok: true, dlpRedactionCount: 1, written: { fileName, content: onDisk } };
    },
  };
  setShellBridge(offered as ShellBridge);
  // The hub must know the project first: saveMasterPlan finds it by its path and leaves the record
  // alone when there is none.
  await projectHub.refreshFromDisk();
  const plan = { cwd: "/srv/tea", fileName: "MASTER_PLAN.md", content: "- [x] Cart\nsecret" };
  // "older" isn't what is on disk, so the save fails and returns before the record is touched.
  expect(await saveMasterPlan({ ...plan, basedOn: "older" })).toMatchObject({ ok: false });
  expect(projectHub.findProject("tea")?.masterPlanExcerpt).toBe("old");
  expect(await saveMasterPlan({ ...plan, basedOn: "old" })).toMatchObject({ ok: true, dlpRedactionCount: 1 });
  // The excerpt has the masked word because it is taken from `written`, not from the plan that was
  // sent. The ticked line turns the pending step to done.
  expect(projectHub.findProject("tea")).toMatchObject({ masterPlanExcerpt: "- [x] Cart\n•••", checklist: [{ status: "done" }] });
});
