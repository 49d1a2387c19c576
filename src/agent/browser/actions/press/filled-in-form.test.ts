// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { noteFilledIn, noteSignedIn, withRestOfForm } from "./filled-in-form.ts";

it("tells what a form sends beside a sign-in, but not what the step was judged with, nor what its page ticks each time", () => {
  const agent = { currentUrl: "http://lamps.test/login" } as DockedBrowserAgent;
  const form = { cameFrom: "", sendsTo: [], alsoSends: ["One more year for 41 EUR: on"], presets: ["Stay here: on"] };
  const request = { method: "POST", url: "http://lamps.test/session", signsIn: true } as HeldRequest;
  const restOf = (formPlace?: typeof form) => withRestOfForm(request, agent, { currentUrl: agent.currentUrl, formPlace } as StepFacts).alsoSends;
  noteFilledIn(agent, form);
  expect(restOf()).toEqual(["One more year for 41 EUR: on", "Stay here: on"]);
  expect(restOf(form)).toEqual([]);
  noteSignedIn([request], agent);
  expect(restOf()).toEqual(["One more year for 41 EUR: on"]);
});
