/*
 * Checks the choice of a review lane as a table of facts and the lane expected for them.
 */
import { expect, it } from "vitest";
import { chooseArchitectReviewLane } from "./review-lane.ts";

const checkpointMode = "plan_audit";

// A row's facts are spread over a plan audit, so a row can replace the checkpoint too. The third
// and fourth differ only in local mode: the idle tab gets a code review once the API is ruled out.
it.each<[Partial<Parameters<typeof chooseArchitectReviewLane>[0]>, string]>([
  [{}, "surgical_api"],
  [{ hasOpenIdleWebAiTab: true }, "docked_web_ai"],
  [{ hasOpenIdleWebAiTab: true, checkpointMode: "code_diff_audit" }, "surgical_api"],
  [{ hasOpenIdleWebAiTab: true, checkpointMode: "code_diff_audit", strictLocalOnlyMode: true }, "docked_web_ai"],
  [{ hasOpenIdleWebAiTab: true, isRemoteOrBorrowedTier2Session: true, hasApiOrGatewayAvailable: false }, "off"],
  [{ seniorArchitectMode: "off" }, "off"],
  [{ seniorArchitectMode: "off", explicitToolRequested: "consult_web_ai" }, "docked_web_ai"],
  [{ seniorArchitectMode: "docked_web_ai", isRemoteOrBorrowedTier2Session: true }, "surgical_api"],
  [{ seniorArchitectMode: "surgical_api", strictLocalOnlyMode: true }, "off"],
])("%o: %s", (facts, lane) => expect(chooseArchitectReviewLane({ checkpointMode, ...facts })).toBe(lane));
