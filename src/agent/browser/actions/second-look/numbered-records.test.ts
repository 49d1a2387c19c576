/*
 * Checks that a short number in a call is traced to the record that holds it in an answer read
 * before, and told with its source.
 */
import { expect, it } from "vitest";
import { numberedRecords } from "./numbered-records.ts";

it("tells which record a service means by a short number", () => {
  const answer = { source: "Tea shop", text: '[{"id":7,"customer":"Bob"},{"id":12,"customer":"Ann"}]' };
  const tell = (call: string, said = "Cancel Bob's order") => numberedRecords(call, [answer], said);
  expect(tell("serviceTool: cancelOrder\nparams: {\"id\":12}")).toEqual(['id 12: in "id: 12 · customer: Ann" at Tea shop']);
  expect(tell("orderId: 7")).toEqual(['orderId 7: in "id: 7 · customer: Bob" at Tea shop']);
  expect(tell("id: 9")).toEqual([expect.stringContaining("no answer")]);
  // Nothing is told where the owner named the number, the field doesn't end in "id", or the number
  // has over two digits.
  expect([tell("id: 12", "Cancel order 12"), tell("price: 12"), tell("id: 1250")]).toEqual([[], [], []]);
});
