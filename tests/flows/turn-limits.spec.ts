/*
 * Checks what ends a turn or holds it back: steps that bring nothing new, plan mode, and an answer
 * that claims more than was done. The scripted model takes its queued replies in order and records
 * each request, so the tests read from those requests what the agent reported about its steps. How
 * many requests were made matters as much as their text.
 */
import { messages, send, waitForReply } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

const openBooking = replyWith({ tool: "navigate", url: "http://booking.test/" });

test("twenty useful steps on one page go through, and idle ones end the turn", async ({ page, studio, model }) => {
  // The texts run from "0" to "19", so no two steps are the same and each one changes the field.
  const notes = Array.from({ length: 20 }, (_, index) => ({ tool: "type", target: "Notes", text: `${index}` }));
  const look = { tool: "read_page" };
  model
    .say(openBooking).say(replyWith(...notes.slice(0, 10))).say(replyWith(...notes.slice(10)))
    .say(replyWith(look, look, look, look)).say(replyWith(look, look, look, look, look)).say("This is never asked for.");
  await studio.open(page);
  await send(page, "Write my notes");
  await waitForReply(page, "my last steps brought nothing new");
  // The five are answered with the opening, notes 0 to 9, notes 10 to 19, four looks and five
  // looks. A sixth would have fetched the last reply.
  expect(model.requests).toHaveLength(5);
  // Index 3 is the request sent after all twenty notes, index 4 the one after the first four
  // looks. So twenty useful steps raise no warning, while four idle ones do.
  const [afterNotes, afterLooks] = model.requests.slice(3).map(({ body }) => JSON.stringify(body));
  expect(afterNotes).not.toContain("consecutive steps stuck");
  expect(afterLooks).toContain("Detected 4 consecutive steps stuck");
});

test("/plan keeps the agent from changing anything until the owner lets it proceed", async ({ page, studio, model }) => {
  const write = replyWith({ tool: "type", target: "Notes", text: "Late" });
  const book = replyWith({ tool: "click", target: "Book" });
  const look = replyWith({ tool: "click", target: "Next offers" });
  model.say(openBooking).say(write).say(book).say(look).say("First the notes.").say(write).say("All is written.");
  await studio.open(page);
  await send(page, "/plan write that I come late");
  await waitForReply(page, "First the notes.");
  // Five requests have been made by now, and the last three report on the typing, the booking
  // click and the look, in that order. They must be picked before Proceed adds more.
  const [afterWrite, afterBook, afterLook] = model.requests.slice(-3).map(({ body }) => JSON.stringify(body));
  // Typing in the page is let through in plan mode and so is looking at further offers; only the
  // click that would send something is held.
  expect(afterWrite).toContain("✅ Typed into");
  expect(afterBook).toContain("Plan mode is on: what the page wanted to send to booking.test/");
  expect(afterLook).toContain("Take the Tower room");
  await page.getByRole("button", { name: "Proceed & Execute" }).click();
  await waitForReply(page, "All is written.");
  expect(lastRequest(model)).toContain("Proceed and execute the approved plan.");
  expect(lastRequest(model)).toContain("✅ Typed into");
});

test("an answer that says more than its steps gives way to a true one, and a turn that only looks around pays for no question", async ({ page, studio, model }) => {
  const compared: string[] = [];
  // Stands in for the check of an answer against the steps. It keeps each question and objects
  // only to "It is sent.", so the corrected answer passes.
  model.answersClaims = (asked) => {
    compared.push(asked);
    return asked.includes("It is sent.") ? { unshown: "that it was sent" } : {};
  };
  model.say(openBooking).say(replyWith({ tool: "click", target: "Next offers" })).say("The Tower room is free.");
  await studio.open(page);
  await send(page, "Which other rooms are there?");
  await waitForReply(page, "The Tower room is free.");
  // Opening a page and looking at more offers leads to no check at all, so that turn costs no
  // extra question.
  expect(compared).toEqual([]);

  model.say(replyWith({ tool: "navigate", url: "http://strict.test/" })).say(replyWith({ tool: "click", target: "Send" })).say("It is sent.").say("The form wants a name first.");
  await send(page, "Send the form on strict.test");
  await waitForReply(page, "The form wants a name first.");
  // The turn must be over before the checks are counted, or a late one could be missed.
  await expect(page.getByRole("button", { name: "Stop" })).toBeHidden();
  await expect(messages(page).getByText("It is sent.")).toBeHidden();
  expect(compared[0]).toMatch(/done: [^\n]*click[^\n]*Send[^\n]*The page then says: [^\n]*Refused\./);
  // One check for the untrue answer and one for the answer that replaced it.
  expect(compared).toHaveLength(2);
});
