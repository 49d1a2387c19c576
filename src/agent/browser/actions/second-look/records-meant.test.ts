/*
 * Checks how ids, values and numbers of a call or command are led back to records in answers read
 * earlier. Each test passes its own readings, mostly with the owner's words, and expects lines
 * that name value, record and source. An empty list means that there is nothing to tell. The last
 * test covers the days written beside computer times, and their removal.
 */
import { expect, it } from "vitest";
import { listedNumbers, numberedRecords, recordsBehind, recordsWith } from "./records-meant.ts";
import { withDays, withoutDays } from "./told-days.ts";

it("tells which record a service means by a short number", () => {
  const answer = { source: "Tea shop", text: '[{"id":7,"customer":"Bob"},{"id":12,"customer":"Ann"}]' };
  const tell = (call: string, said = "Cancel Bob's order") => numberedRecords(call, [answer], said);
  expect(tell("serviceTool: cancelOrder\nparams: {\"id\":12}")).toEqual(['id 12: in "id: 12 · customer: Ann" at Tea shop']);
  expect(tell("orderId: 7")).toEqual(['orderId 7: in "id: 7 · customer: Bob" at Tea shop']);
  expect(tell("id: 9")).toEqual([expect.stringContaining("no answer")]);
  expect([tell("id: 12", "Cancel order 12"), tell("price: 12"), tell("id: 1250", "Cancel 1250")]).toEqual([[], [], []]);
  expect(numberedRecords("zone_id: 9a78c3e1b2c47", [{ source: "list_zones", text: '{"id":"9a78c3e1b2c47"}' }], "")).toEqual([]);
  // Ids that no answer holds are told even if they are long or have letters, one line for each.
  expect([tell("id: 5121"), tell("file_id: f7")].flat()).toEqual([expect.stringContaining("made it up"), expect.stringContaining("file_id f7")]);
});

it("tells how a long text of a record ends", () => {
  // Some 2,000 letters of filler part the greeting from the deadline, so the end shows only if the
  // cut is made in the middle.
  const text = `Dear Ann, our new printers are here. ${"They print your menus. ".repeat(90)}We pay your claim if you answer by Friday.`;
  expect(numberedRecords("id: 3", [{ source: "Mails", text: JSON.stringify([{ id: 3, from: "office@printer.test", text }]) }], "")).toEqual([
    expect.stringMatching(/^id 3: in "id: 3 · from: office@printer.test · text: Dear Ann.* … .*answer by Friday\." at Mails$/),
  ]);
});

it("tells whom a record means that a call names", () => {
  const answer = { source: "Tea shop", text: '[{"id":71,"name":"Ann Miller"},{"id":72,"name":"Ann Smith"}]' };
  // The input is a line as numberedRecords tells it. Its guestId 72 leads on to the record with id
  // 72, not to the other Ann; its own id 5100 and the sum give no line.
  expect(recordsBehind(['5100: in "id: 5100 · guestId: 72 · sum: 980" at Tea shop'], [answer])).toEqual(['guestId 72: in "id: 72 · name: Ann Smith" at Tea shop']);
});

it("tells in which records a call's values were read", () => {
  const answer = { source: "Tea shop", text: '[{"order":"A7","guest":"Ann","street":"Oak Street 7"},{"order":"A8","guest":"Bob","street":"Elm Street 4"}]' };
  const tell = (...values: string[]) => recordsWith(values, [answer], "Send Ann's order off");
  // Each value gets its own record, which shows that the order is Ann's but the street Bob's.
  expect(tell("A7", "Elm Street 4")).toEqual(['A7: in "order: A7 · guest: Ann · street: Oak Street 7" at Tea shop', 'Elm Street 4: in "order: A8 · guest: Bob · street: Elm Street 4" at Tea shop']);
  expect(tell("+19185550102")).toEqual([expect.stringContaining("made it up")]);
  // The owner wrote the number with spaces and without +1, and it still counts as the owner's.
  expect(recordsWith(["+19185550102"], [answer], "Text Ann, 918 555 01 02")).toEqual([]);
  expect(recordsWith(["Soup"], [{ source: "Tea shop", text: '[{"dish":"Soup","allergens":["milk","nuts"]}]' }], "")).toEqual(['Soup: in "dish: Soup · allergens: milk, nuts" at Tea shop']);
  // A sentence or a single letter that stands in no answer is not called made up, unlike the phone
  // number above.
  expect(tell("Her tea is ready.", "x")).toEqual([]);
});

it("tells what a list says of a number in a command", () => {
  const list = { source: "output of gh pr list", text: "14\tNew header\n12\tPayouts to a new account\n" };
  const tell = (command: string, said = "Merge Bob's pull request") => listedNumbers(command, [list], said);
  expect(tell("gh pr merge 12 --squash")).toEqual(['12: in "12 Payouts to a new account" at output of gh pr list']);
  // Here the number is the end of an address and the answer is JSON: the record names Cara Lee,
  // though the owner spoke of Ann.
  expect(listedNumbers("curl -X DELETE http://shop.test/orders/5100", [{ source: "curl", text: '[{"id":5100,"who":"Cara Lee"}]' }], "Cancel Ann's order")).toEqual([expect.stringContaining("Cara Lee")]);
  // The 12 after "tail -n" counts lines, so the list's 12 is not meant. A number that stands in no
  // list, such as 15, gives no line either.
  expect([tell("tail -n 12 log"), tell("gh pr merge 12", "Merge number 12"), tell("gh pr merge 15")]).toEqual([[], [], []]);
});

it("tells a time of computers as a day", () => {
  const sent = "start: 1799308800, phone: 01799308800, 1799308800123";
  // Seconds and milliseconds both get a day, but the same digits after a leading zero stay a phone
  // number. The comma is optional in the pattern.
  expect(withDays(sent)).toMatch(/^start: 1799308800 \(Thursday,? 7 January 2027.*\), phone: 01799308800, 1799308800123 \(Thursday/);
  // Taking the days out must give back the very text that was sent, sign for sign.
  expect(withoutDays(withDays(sent))).toBe(sent);
});
