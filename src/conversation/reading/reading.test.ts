import { expect, it } from "vitest";
import { nothingSaid, parseReading } from "./reading.ts";

const words = "Not in Stripe or Jobber, and use ana@tea.test";

it.each<[string, object]>([
  ['{"interrupts":"true","changesNothing":"false"}', { interrupts: true, isAnswered: true }],
  ['{"leavesOut":"Stripe","staysOn":"","account":null}', { leavesOut: ["Stripe"], isAnswered: true }],
  ['{"leavesOut":["none"],"staysOn":"none","account":"N/A"}', { isAnswered: true }],
  ['<think>{"interrupts":true}?</think>{}', { isAnswered: true }],
  ['{"leavesOut":["Stripe",null,"Tea shop"]}', { leavesOut: ["Stripe"], isAnswered: true }],
  ['Here: {leavesOut: ["Stripe"], account: "ana@tea.test",}', { leavesOut: ["Stripe"], account: "ana@tea.test", isAnswered: true }],
  // What he leaves out may stand in the part that nobody can read.
  ['{"interrupts":true,"leavesOut":{"sites":["Stripe"]}}', { interrupts: true }],
  ['{"staysOn":"the shop"}', {}],
])("reads %s", async (reply, said) => {
  expect(await parseReading(reply, words)).toEqual({ ...nothingSaid, ...said });
});

it.each(["", "I can't tell.", "[]", '{"leavesOut":["Stripe"'])("finds no answer in %j", async (reply) => {
  expect(await parseReading(reply, words)).toBeNull();
});
