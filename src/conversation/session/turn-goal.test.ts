import { expect, it } from "vitest";
import { findLastGenuineUserGoal, interpretFinishTaskRejection } from "./turn-goal.ts";

it("finds the owner's last words among the loop's own", () => {
  const user = (content: string, id = "msg_1_u") => ({ id, role: "user", content });
  const loop = [user("[⚡ SYSTEM CONTINUATION] Go on"), user("Seen", "msg_2_step_1_obs"), user("Do it", "msg_3_gate_obs_2"), user(" ")];
  expect(findLastGenuineUserGoal([user("Buy milk "), { ...user("Sure"), role: "assistant" }, ...loop])).toBe("Buy milk");
  expect(findLastGenuineUserGoal(loop)).toBe("");
});

it.each([
  ["[🚫 FINISH_TASK BLOCKED — UNVERIFIED COMPLETION CLAIM]: Nothing was saved: try again.\nMore", "Nothing was saved: try again."],
  ["❌ cannot finish yet: 2 steps are open", "❌ cannot finish yet: 2 steps are open"],
  ["[✅ ACTIVE_TASK.md COMPLETED]: Done", ""],
])("%s", (observation, reason) => {
  const { rejected, rejectionReason } = interpretFinishTaskRejection({ observation });
  expect([rejected, rejectionReason]).toEqual([reason !== "", reason]);
});
