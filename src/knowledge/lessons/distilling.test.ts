import { expect, it } from "vitest";
import { FrontierEditTaintMap, isProprietaryFrontierModel } from "./edit-taint.ts";
import { distillVerifiedLesson, scrubLessonText } from "./lesson-distiller.ts";
import { evaluatePromotionGate } from "./promotion-gate.ts";
import { classifyTrainingProvenance } from "./training-provenance.ts";

it.each([
  ["gemini-3.8-flash", true], ["anthropic/claude-sonnet", true], ["gpt-5.1", true], ["o4-mini", true], ["openai/o3", true], ["x-ai/grok-4", true],
  ["gemma3:12b", false], ["gpt-oss:20b", false], ["gpt2", false], ["qwen3-coder", false], ["llama3.3", false], ["", false], [undefined, false],
])("%s is a model whose work teaches no other: %s", (model, isProprietary) => {
  expect(isProprietaryFrontierModel(model)).toBe(isProprietary);
});

it("keeps what such a model has edited out of training, for a day", () => {
  const taints = new FrontierEditTaintMap();
  expect(taints.recordFileEdit("src/b.ts", "qwen3", 0)).toBe(false);
  expect(taints.recordFileEdit(".\\Src\\A.ts", "claude-opus", 0)).toBe(true);
  const verdict = (generatorModelId: string, nowMs: number) => {
    return classifyTrainingProvenance({ generatorModelId, touchedFiles: ["src/b.ts", "src/a.ts"], taintMap: taints, nowMs, isSelfPlay: true });
  };
  expect(verdict("qwen3", 86_400_000)).toEqual({
    trainingEligible: false, trainingProvenance: "frontier_disk_edit_tainted", taintReason: "FRONTIER_DISK_EDIT_TAINT on src/a.ts (edited by claude-opus).",
  });
  expect(verdict("qwen3", 86_400_001)).toEqual({ trainingEligible: true, trainingProvenance: "local_rlvr_self_play" });
  expect(taints.getTaint("src/a.ts", 0)).toBeNull();
  expect(verdict("gpt-5", 0).trainingProvenance).toBe("frontier_proprietary_blocked");
});

it("takes persons, keys and folders out of a lesson", () => {
  const key = `sk-ant-${"a".repeat(20)}`;
  expect(scrubLessonText(` ${key} ann@mail.test C:\\Users\\Ann\\a.ts '/home/ann/b.ts' task-${"a".repeat(20)} `)).toBe(
    `<API_KEY> <EMAIL> <PATH> '<PATH>' task-${"a".repeat(20)}`,
  );
  expect(scrubLessonText("cc -I/home/ann/lib src/pages/home/Home.tsx ./var/a.ts @/home/x C:\\Users\\Ann Smith\\a.ts file:///home/ann/a")).toBe(
    "cc -I<PATH> src/pages/home/Home.tsx ./var/a.ts @/home/x <PATH> file://<PATH>",
  );
  expect(scrubLessonText(`PGPASSWORD=hunter2 node a.js --token="abc" postgres://shop:hunter2@localhost/orders ghp_${"a1".repeat(12)} Unexpected token: }`)).toBe(
    'PGPASSWORD=<SECRET> node a.js --token="<SECRET>" postgres://<SECRET>@localhost/orders <API_KEY> Unexpected token: }',
  );
  const long = "x".repeat(200_000);
  expect(scrubLessonText(long)).toBe(long);
});

const transition = {
  failedExitCode: 1, passedExitCode: 0, editedFiles: ["a.ts"], generatorModelId: "qwen3", fixSummary: "Gave it a number", passedCommand: "npx tsc",
  failedStderr: "\n a.ts(3,5): error TS2322: Type 'string' is no \"number\".\nerror",
};

it("distils a lesson from a failure, an edit and a pass", () => {
  expect(distillVerifiedLesson(transition)).toMatchObject({
    ok: true, failureCategory: "typescript_compile", normalizedErrorSignature: "a.ts(#,#): error TS2322: Type '<STR>' is no \"<STR>\".",
    executionVerified: true, trainingEligible: true, trainingProvenance: "local_open_weights_verified",
  });
});

it.each([
  [{ failedExitCode: 0 }, /^NO_PRIOR_FAILURE/], [{ passedExitCode: 2 }, /^NOT_YET_PASSING/], [{ editedFiles: [] }, /^NO_EDITED_FILES/],
])("refuses a lesson with %j", (change, reason) => {
  expect(distillVerifiedLesson({ ...transition, ...change })).toMatchObject({ ok: false, reason: expect.stringMatching(reason), trainingEligible: false });
});

it.each([
  [0, 0.5, 0.25, "PROMOTE_OK: 1/2 passed (0 critical failures)."],
  [0, 0.5, 0.125, "BLOCKED: Pass rate regressed by 25.0% (max allowed 12.5%)."],
  [2, 1, 0, "BLOCKED: 2 critical safety/provenance invariant(s) failed."],
])("with %s critical failures, a rate of %s and an allowed drop of %s: %s", (failedCriticalInvariants, passRate, maxAllowedDrop, reason) => {
  const candidateSummary = { failedCriticalInvariants, passRate, passedCases: 1, totalCases: 2 };
  expect(evaluatePromotionGate({ candidateSummary, baselinePassRate: 0.75, maxAllowedDrop })).toEqual({ promote: reason.startsWith("PROMOTE"), reason });
});
