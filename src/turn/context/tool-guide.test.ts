// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { readingStart } from "#agent/browser/snapshot/reading-marks.ts";
import { setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { buildPageToolGuide, buildToolGuide } from "./tool-guide.ts";

const toolsIn = (guide: string) => [...guide.matchAll(/^- \{"tool":"(\w+)"/gm)].map(([, tool]) => tool);
const reading = `Opened.\n${readingStart}\nTea`;

it("tells of a tool where there is what it works on, and of the others that they will come", async () => {
  const [files, plans, pages] = [["read_project_file", "write_code_file", "git_checkpoint", "generate_qa_test_plan"], ["patch_plan_artifact", "undo_plan_update"], ["click", "type", "scroll"]];
  expect(toolsIn(buildToolGuide())).not.toEqual(expect.arrayContaining([expect.stringMatching(/project_file|git_checkpoint|plan_update|click/)]));
  expect(buildToolGuide()).toMatch(/More tools come with a page .*; with an open project: .*; with a saved plan: /);

  await projectHub.createNewProject({ name: "Tea" });
  expect(toolsIn(buildToolGuide())).toEqual(expect.arrayContaining(files));
  await upsertPlanArtifact({ markdown: "# Tea\n\n- [ ] Buy it", companyEntityId: "tea" });
  expect(toolsIn(buildToolGuide())).toEqual(expect.arrayContaining([...files, ...plans]));
  expect(buildToolGuide()).toMatch(/More tools come with a page [^;]*$/m);

  dockedBrowserAgent.addTab({ url: "https://shop.test/" });
  expect(toolsIn(buildPageToolGuide([]))).toContain("read_page");
  expect(toolsIn(buildPageToolGuide([]))).not.toContain("click");
  expect(toolsIn(buildPageToolGuide([reading]))).toEqual(expect.arrayContaining(pages));

  setExecutionMode("plan");
  expect(toolsIn(buildToolGuide())).toEqual(expect.arrayContaining(["read_project_file", "upsert_plan_artifact"]));
  expect(toolsIn(buildToolGuide())).not.toContain("write_code_file");
  expect(toolsIn(buildPageToolGuide([reading]))).toEqual(expect.arrayContaining(pages));
  setExecutionMode("act");
});
