// @vitest-environment happy-dom
import { beforeEach, expect, it, test } from "vitest";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { listStoredPlaybooks, saveSitePlaybookStore } from "#knowledge/playbooks/playbook-store.ts";
import { rescueInWords } from "./rescue-in-words.ts";
import { buildLeanRescuePrompt, parseRescueOutput, saveRescuedStepAsPlaybook } from "./stuck-step-rescue.ts";

// Each case starts with an empty playbook store, so the list compared further down holds only what
// that case has saved.
beforeEach(() => saveSitePlaybookStore(new Map()));

const message = (role: "user" | "assistant", content: string, id = "m"): ChatMessage => ({ id, role, content, timestamp: 0 });
/**
 * The `wait` inside the think block must not show up among the actions, and the line break inside
 * the JSON must come out as one space.
 */
const act = (target: string) => `<think><vyra_action>{"tool":"wait"}</vyra_action></think><vyra_action>{"tool":"click",\n  "target":"${target}"}</vyra_action>`;

it("tells another model the goal, the last three steps and the page, and no more", () => {
  // Longer than the 9200 characters allowed by default: some 12,000 of "first " and 2000 of "last
  // ", so the cut falls in the middle and both ends stay.
  const page = `CURRENT URL: https://shop.test/cart \n${"first ".repeat(2000)}${"last ".repeat(400)}`;
  const picture = { id: "p", name: "", mimeType: "", kind: "image" as const, sizeBytes: 3, dataUrl: "data:image/png;base64,abc" };
  const { contents: [{ parts }], estimatedText } = buildLeanRescuePrompt({
    sessionId: "here",
    messages: [
      message("user", "Send the key sk-abcdefghijklmnopqrstuvwx to Ana"),
      ...["#1", "#2", "#3", "#4"].flatMap((target) => {
        // Only the step on "#4" is answered with a warning, so only its line may end in `=>` and a
        // fault.
        const observation = target === "#4" ? '[OBSERVATION]\nclick "#4"\n⚠️ "#4" is covered.\n\nThe page' : "Nothing happened.";
        return [message("assistant", act(target)), message("user", observation, "step_obs")];
      }),
      { ...message("user", page, "step_obs"), attachments: [{ ...picture, dataUrl: "data:image/png;base64," }, picture] },
    ],
    dynamicTurnContext: "c".repeat(5000),
    includeVisualFallbackScreenshot: true,
  });
  expect(parts).toEqual([{ text: estimatedText }, { inlineData: { mimeType: "image/png", data: "abc" } }]);
  // The goal comes from the first message, although later ones also have the role `user`. The
  // lookahead fails if the key is still there.
  expect(estimatedText).toMatch(/\[ACTIVE USER GOAL\]: Send the key (?!sk-)/);
  // Four steps went in and three come out: "#1" is dropped and the numbering starts anew at "#2".
  expect(estimatedText).toContain('(oldest -> newest)]:\n1. {"tool":"click", "target":"#2"}\n2. {"tool":"click", "target":"#3"}\n3. {"tool":"click", "target":"#4"} => ⚠️ "#4" is covered.\n\n');
  expect(estimatedText).toMatch(/first .*\n\.\.\.\[ARIA middle trimmed for lean budget\]\.\.\.\n.*last/);
  expect(estimatedText.length).toBeLessThan(13_000);
});

// In turn: an action in capitals and a missing description; an unknown action and a role that is
// no string; a role alone, which finds nothing; JSON that can't be read.
test.each([
  ['{"action":"Type","ariaName":"Name"}', { action: "type", ariaName: "Name", description: "Surgical DOM Rescue Step" }],
  ['{"action":"hover","exactText":"Pay","ariaRole":7}', { action: "click", exactText: "Pay", ariaRole: "" }],
  ['{"ariaRole":"button"}', undefined],
  ["{broken", undefined],
])("reads the recipe %s", (recipe, macroStep) => {
  // The empty action in the think block comes first and must be passed over. The tag in capitals
  // is read too, and comes back in small letters without the space.
  const { vyraActionTag, macroStep: read } = parseRescueOutput(`<think>Or <vyra_action>{}</vyra_action>?</think>Do it:\n<VYRA_action> {"tool":"click"} </VYRA_action><selector_recipe>${recipe}</selector_recipe>`);
  expect(vyraActionTag).toBe('<vyra_action>{"tool":"click"}</vyra_action>');
  if (macroStep) expect(read).toMatchObject(macroStep);
  else expect(read).toBeUndefined();
});

// The number in the path becomes `:id`. "#12" is only a number given to an element, an empty step
// names nothing to look for, and about:blank is no site, so these three keep nothing.
test.each([
  ["https://shop.test/cart/12", { ariaName: "Pay" }, ["shop.test /cart/:id surgical_dom_rescue"]],
  ["https://shop.test/cart", { cssSelector: "#12" }, []],
  ["https://shop.test/cart", {}, []],
  ["about:blank", { ariaName: "Pay" }, []],
])("keeps a step on %s that finds %o", async (pageUrl, found, kept) => {
  const step = { action: "click" as const, ariaRole: "", ariaName: "", exactText: "", cssSelector: "", description: "Pays", ...found };
  const playbook = await saveRescuedStepAsPlaybook({ pageUrl, step, goalSummary: "Pay the cart", confirmationSignal: "" });
  const stored = listStoredPlaybooks().map(({ domain, urlPathPattern, intentCategory }) => `${domain} ${urlPathPattern} ${intentCategory}`);
  expect(stored).toEqual(kept);
  // The signal was given as an empty string, so the default takes its place. Where nothing is
  // kept, the playbook is null.
  expect(playbook?.confirmationSignal).toBe(kept.length > 0 ? "url_progressed" : undefined);
});

// With a recipe, the owner reads the text on the element and not "#11". A reply without tags is
// passed on as it is.
it.each([
  ['<vyra_action>{"tool":"click","target":"#11"}</vyra_action><selector_recipe>{"action":"click","exactText":"Products"}</selector_recipe>', 'It advised: click "Products".'],
  ["Try another page.", "Try another page."],
])("tells the owner %j as %j", (reply, words) => expect(rescueInWords(reply)).toBe(words));
