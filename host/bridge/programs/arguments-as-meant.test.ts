/*
 * Checks that a call's arguments are rewritten into the forms the tools take, and that a call
 * without arguments comes back as it was.
 */
import { homedir } from "node:os";
import { expect, it } from "vitest";
import { withArgumentsAsMeant } from "./arguments-as-meant.ts";

it("reads a call as its model means it", () => {
  const meant = (given: object) => withArgumentsAsMeant({ method: "tools/call", params: { name: "x", arguments: given } });
  const call = (given: object) => ({ method: "tools/call", params: { name: "x", arguments: given } });
  // 300 is above `longestWaitSeconds`, so the smaller number, 45, stays.
  expect(meant({ folder: "~/shop", waitSeconds: "300" })).toEqual(call({ folder: `${homedir()}/shop`, waitSeconds: 45 }));
  // An empty `title` survives, but the empty `url` and the null `milestoneId` are dropped.
  expect(meant({ type: "Fix-Ready", title: "", url: "", milestoneId: null, readOnly: "False", targetRoutes: "/cart", choices: '["Yes", "No"]', consoleErrors: "- a\n- b" }))
    .toEqual(call({ type: "fix_ready", title: "", readOnly: false, targetRoutes: ["/cart"], choices: ["Yes", "No"], consoleErrors: ["a", "b"] }));
  expect(meant({ folder: "file://elsewhere/shop" })).toEqual(call({ folder: "file://elsewhere/shop" }));
  // A batch is mapped call by call.
  expect(withArgumentsAsMeant([{ method: "ping" }])).toEqual([{ method: "ping" }]);
});
