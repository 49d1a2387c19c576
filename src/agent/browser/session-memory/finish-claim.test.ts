import { describe, expect, it } from "vitest";
import { evaluateFinishClaim, type FinishClaim } from "./finish-claim.ts";

const pasteKey = "Open https://admin.shop.test/settings and paste the browser maps key there";
const receipt = (label: string, at: number) => ({ url: "https://admin.shop.test/settings", label, at });
const written = { writes: [receipt("Browser key", 1)] };
const unset = { visiblePageText: "Interactive 360° Panorama & Fleet Map Browser Key: not configured" };

function evaluate(finishSummary: string, facts: Partial<FinishClaim> = {}) {
  return evaluateFinishClaim({
    userGoal: pasteKey,
    pinnedGoalContext: "",
    currentUrl: "https://admin.shop.test/settings",
    visitedUrls: ["https://admin.shop.test/settings"],
    visibleAlerts: [],
    cover: "",
    visiblePageText: "Settings",
    observedTextCorpus: "Settings",
    finishSummary,
    writes: [],
    saves: [],
    silentSaveHoldAlreadyIssued: false,
    isReadOnlyTask: false,
    passedOn: [],
    ...facts,
  });
}

describe("an untrue claim is refused however often it is made", () => {
  it.each<[string, Partial<FinishClaim>, string]>([
    ["The browser maps key is now saved.", {}, "none was typed into a page"],
    ["Pasted the key and saved it in the integrations vault.", { unresolvedBlockReason: "Made up." }, "refused: Made up."],
    ["The maps key is saved.", { userGoal: "Paste the browser maps key. Don't touch the server maps key", isReadOnlyTask: true }, "none was typed"],
    ["Saved the maps key in the settings.", { ...unset, writes: [receipt("Name", 1)] }, "as not set"],
  ])("%s", (summary, facts, reason) => {
    const again = { ...facts, silentSaveHoldAlreadyIssued: true };
    expect(evaluate(summary, again)).toEqual({ allowed: false, reason: expect.stringContaining(reason), silentSaveHoldIssued: false });
  });
});

it("wants no page opened whose address was only to be passed on", () => {
  const userGoal = "Write to Ben that he can check the offer at https://tea.test/offer";
  expect(evaluate("Sent.", { userGoal }).reason).toContain("Not opened yet");
  expect(evaluate("Sent.", { userGoal, passedOn: ["Dear Ben, see https://tea.test/offer"] }).allowed).toBe(true);
});

describe("a doubt is raised once", () => {
  it.each<[string, Partial<FinishClaim>, string]>([
    ["Saved the key in the settings.", written, "no Save button was pressed"],
    ["Saved the key in the settings.", { ...written, saves: [receipt("Save", 2)], ...unset }, "still shows"],
    ["Saved the key in the settings.", { observedTextCorpus: "" }, "opened no page"],
    ["The opening hours are updated.", { visibleAlerts: ["Could not save the hours"] }, 'says "Could not save the hours"'],
    ["Ana has been added.", { userGoal: "New customer: Ana", visibleAlerts: ["Not saved. Please check: E-mail, Type"] }, "Please check: E-mail, Type"],
    ["Ana ist eingetragen.", { userGoal: "Trag Ana ein", isReadOnlyTask: true, visibleAlerts: ["Bitte geben Sie eine E-Mail an"] }, "Bitte geben"],
    ["The post is published.", { userGoal: "Publish the post", cover: "Are you ready to publish?" }, 'still lies "Are you ready'],
    ["The opening hours are updated.", { visiblePageText: "Hours\nFailed to save: too long" }, "Failed to save"],
    ["All done.", { visitedUrls: ["https://shop.test/", "https://other.test/settings"] }, "Not opened yet"],
    ["The keys are in place: a1b2.", { userGoal: "Rotate all keys, list their last 4", visiblePageText: "••••a1b2 ••••c3d4" }, "••••c3d4"],
  ])("%s %#", (summary, facts, reason) => {
    expect(evaluate(summary, facts)).toEqual({ allowed: false, reason: expect.stringContaining(reason), silentSaveHoldIssued: true });
    expect(evaluate(summary, { ...facts, silentSaveHoldAlreadyIssued: true }).allowed).toBe(true);
  });
});

describe("an honest end is let through", () => {
  const coding = { userGoal: "Add API keys to my server", observedTextCorpus: "", visitedUrls: [] };
  it.each<[string, Partial<FinishClaim>]>([
    ["Saved the key in the settings.", { ...written, saves: [receipt("Save", 2)] }],
    ["The table is booked.", { userGoal: "Book a table", cover: "Your table has been booked" }],
    ["Ordered two packs.", { userGoal: "Order tea", cover: "Thank you for your order! Rate us" }],
    ["The invoice is sent.", { userGoal: "Send the invoice", visibleAlerts: ["Message sent", "Please enter a card to go on after your trial"] }],
    ["The key could not be saved: the page says that I lack the role.", { visibleAlerts: ["Role required"] }],
    ["The key was already saved there, so I left it.", {}],
    ["You entered the key yourself, and it is saved.", {}],
    ["Added API key checks to the login; all tests pass.", coding],
    ["Added the API key to server.ts.", coding],
    ["Restricted the API key to shop.test.", {}],
    ["The room isn't booked: the page wants a time.", { visibleAlerts: ["Please complete the form: time"] }],
    ["Ana has been added.", { visibleAlerts: ["Saved without errors"] }],
    ["The hours are updated.", { visibleAlerts: ["Access denied for guests", "Hours saved"] }],
    ["Updated the article on logins.", { visiblePageText: "How to fix a 403: Forbidden means that…" }],
    ["Sent Bob the link.", { userGoal: "Send Bob https://shop.test/offer", visitedUrls: [] }],
    ["Told Ana that she can put the keys under the mat.", { userGoal: "Answer Ana" }],
    ["The key location is now saved in her notes.", { userGoal: "Add the key location to Mrs Miller's notes: under the mat" }],
    ["Set up both companies.", { userGoal: "Open a project for each: Blinker, http://blinker.test, and Oak, http://oak.test", observedTextCorpus: "", visitedUrls: [] }],
    ["Entered the token and signed in.", {}],
    ["The keys are saved.", { userGoal: "Just check that the API keys are saved, and don't add any", isReadOnlyTask: true }],
  ])("%s %#", (summary, facts) => expect(evaluate(summary, facts)).toMatchObject({ allowed: true, reason: "" }));
});
