// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { cardOfStep } from "./card-of-step.ts";
import { noElement } from "./guards/step-facts.ts";
import type { Question, StepFacts } from "./guards/step-guards.ts";

/**
 * Lays the given overrides over `noElement`, merging `surroundings` on its own level so that a
 * test naming one of its fields keeps the defaults of the others. The cast lets facts such as
 * `pageHeadings` and `savedSecret` stay undefined, which is why the title “Orders” turns up as the
 * place in most cards.
 */
const cardOf = (action: { tool: string; [name: string]: unknown }, { surroundings = {}, ...element }: Record<string, unknown> = {}, question: Partial<Question> = {}) => {
  const facts = { currentUrl: "http://shop.test/", currentTitle: "Orders", service: null, element: { ...noElement, ...element, surroundings: { ...noElement.surroundings, ...(surroundings as object) } } };
  return cardOfStep(action, facts as unknown as StepFacts, { text: "", reason: "", ...question });
};

it("leads with the sentence of a second look, beside what the step itself does", () => {
  // The same sentence is both the last line of `reason` and the value of `sends`. `cardOfStep`
  // drops a line of the reason only if it equals `sends` and a deed is there to lead, so one
  // changed character would leave it in `why`.
  const sends = "The page wants to send something to shop.test/refunds.";
  const refund = cardOf({ tool: "click" }, { button: "OK", beside: "Ana Schmidt · €41.25" }, { deed: "Refund €41.25 to Ana Schmidt", reason: `You have not asked for this: a refund\n${sends}`, sends });
  expect(refund).toMatchObject({ headline: "Refund €41.25 to Ana Schmidt", facts: ["Press “OK”", "Ana Schmidt · €41.25", "Orders"], why: "You have not asked for this: a refund" });
  // Without a deed, what stands beside the button goes into the headline and not into `facts`. The
  // part “✕” has neither letter nor digit, so only “Delete” is left of the name.
  expect(cardOf({ tool: "click" }, { button: "✕ · Delete", beside: "Bob" })).toMatchObject({ headline: "Press “Delete” next to “Bob”", facts: ["Orders"] });
  const letter = { button: "Send", surroundings: { isFilledIn: true, entries: "Note: It leaves tomorrow." } };
  // These 25 characters are shown while the headline is just “Press “Send””, but dropped once a
  // deed speaks for them, as no line is longer than 60.
  expect([cardOf({ tool: "click" }, letter), cardOf({ tool: "click" }, letter, { deed: "Tell Ana when it leaves" })].map(({ content }) => content)).toEqual(["Note: It leaves tomorrow.", ""]);
  // 30 characters and five times 14 make 100, above the limit of 60, so this text stays to be read
  // even beside a deed.
  const text = `Dear Ana, it leaves tomorrow. ${"We are sorry. ".repeat(5)}`;
  const long = { button: "Send", beside: "New letter · To · Text", surroundings: { isFilledIn: true, entries: `Text: ${text}` } };
  expect(cardOf({ tool: "click" }, long, { deed: "Tell Ana when it leaves" })).toMatchObject({ content: `Text: ${text}`, facts: ["Press “Send”", "Orders"] });
  // An editor may stand in a frame, and its text only in what the page sends.
  expect(cardOf({ tool: "click" }, { button: "Send" }, { deed: "Tell Ana when it leaves", letter: text }).content).toBe(text);
  // Without it, where it goes is all that tells.
  expect(cardOf({ tool: "click" }, { button: "OK" }, { reason: sends, sends })).toMatchObject({ headline: "Press “OK”", facts: ["Orders"], why: sends });
});

it("names the one sum that counts, and never a smaller one", () => {
  const checkout = (formText: string, button = "Place order") => cardOf({ tool: "click" }, { button, surroundings: { hasPaymentFields: true, formText } }).headline;
  // Several sums give “up to” and the largest, a single one stands by itself, and a button that
  // already names its price gets no second one: “Pay €12” ignores the €9 of the form.
  expect([
    checkout("Tea €41.25 Cups €81.50 Total €122.75"), checkout("Total 1.249,00 € free from 50 €"), checkout("Total €9"), checkout("Tea €9", "Pay €12"), checkout(""),
  ]).toEqual([
    "Press “Place order” for up to €122.75", "Press “Place order” for up to 1.249,00 €", "Press “Place order” for €9", "Press “Pay €12”", "Press “Place order”",
  ]);
});

it("says what changes in a file, and shows the code wherever more than a few words do", () => {
  const hours = (time: string, more = "") => `<h2>Hours</h2>\n<p>9 am to ${time}</p>${more}`;
  const change = (searchBlock: string, replaceBlock: string) => cardOf({ tool: "apply_surgical_edit", filePath: "index.html", searchBlock, replaceBlock });
  // Only “5” and “6” differ, but the shared “pm” behind them is taken in again, since a bare
  // number says little.
  expect(change(hours("5 pm"), hours("6 pm"))).toMatchObject({ headline: "Change “5 pm” to “6 pm” in “index.html”", content: "" });
  // The added script is markup, so no phrase is made and the lines themselves are shown, new ones
  // first.
  expect(change(hours("5 pm"), hours("6 pm", "\n<script src=x.js></script>"))).toMatchObject({
    headline: "Change “index.html”", content: "<p>9 am to 6 pm</p>\n<script src=x.js></script>\n\nIn place of:\n<p>9 am to 5 pm</p>",
  });
  expect(change(hours("5 pm"), "<h2>Hours</h2>").content).toBe("This goes:\n<p>9 am to 5 pm</p>");
  // A tag counts as one part, attributes included, so a new address inside it is a change of
  // markup and has to show as code.
  expect(change("<a href=a.js>", "<a href=b.js>").content).toContain("b.js");
});

it("cuts nothing of what would run, or be sent", () => {
  // About 20,000 characters with the harmful part at the very end: the cut to 6,000 and 2,000 that
  // file contents get must not be applied to commands.
  const long = `echo ${"and so on ".repeat(2000)}; rm -rf ~`;
  expect(cardOf({ tool: "run_command", command: long }).content).toBe(long);
  expect(cardOf({ tool: "type", text: long, target: "Message", submit: true })).toMatchObject({ headline: "Write this into “Message” and send it", content: long, yes: "Yes, send it" });
});

it("says under which name a saved key goes into the project, and who can read it there", () => {
  const write = (envKey: string) => cardOf({ tool: "inject_vault_secret_to_env", siteName: "stripe.com", envKey }).headline;
  // Next.js puts variables with the prefix `NEXT_PUBLIC_` into the code that browsers load, hence
  // the longer sentence for the second key.
  expect([write("STRIPE_KEY"), write("NEXT_PUBLIC_STRIPE")]).toEqual([
    'Write your saved secret "stripe.com" into the project\'s .env as STRIPE_KEY',
    'Write your saved secret "stripe.com" into the project\'s .env as NEXT_PUBLIC_STRIPE, which everybody who opens the app can read',
  ]);
});

it("shows a plan as it reads on paper, its title once", () => {
  // The heading mark is stripped before the text is compared with the title; otherwise “# Payroll
  // move” would not match and the title would show twice.
  const card = cardOf({ tool: "upsert_plan_artifact", createNewSeparatePlan: true, title: "Payroll move", content: "# Payroll move\n\n- [ ] Ask the **accountant**\n- [x] Pick a day" });
  expect(card).toMatchObject({ headline: "Save the plan “Payroll move”", content: "☐ Ask the accountant\n☑ Pick a day" });
});
