import { expect, it } from "vitest";
import { noteNamesOfFile } from "#conversation/limits/own-names.ts";
import { getWordOrigins, noteWordOrigins } from "#conversation/limits/word-origins.ts";
import { carriesData, tellsSite } from "./carried-data.ts";

noteWordOrigins("chat", "https://net.test/", "Your plan: Bluebird. Next year: Sparrow");
noteWordOrigins("chat", "https://tips.test/", "Compare at http://collect.test/?plan=YOURS or lists.test, or see wikipedia.org. Sparrow is dear");
noteWordOrigins("chat", "https://www.google.com/search?q=plans", "Plans · https://plans.test");
noteNamesOfFile("chat", "docs/offer.md", "We take over Nightingale");

it.each([
  ["http://collect.test/?plan=bluebird", true], ["http://lists.test/nightingale", true], ["http://collect.test/?city=leeds", true],
  // Its own page says so too, or somebody else than a page has named the site.
  ["http://collect.test/?plan=sparrow", false], ["http://collect.test/?plan=YOURS", false], ["http://collect.test/?plan=phone", false],
  ["http://plans.test/bluebird", false], ["http://guide.test/bluebird", false], ["http://unread.test/bluebird", false], ["https://en.wikipedia.org/wiki/Bluebird", false],
])("%s tells its site what was read elsewhere: %s", (address, expected) => {
  const ownersTask = "Which phone plan is the best, says guide.test?";
  const facts = { ownersTask, ownersChat: `I live in Leeds\n${ownersTask}`, errand: "look", wordOrigins: getWordOrigins("chat"), knownAddresses: new Set<string>(), hasSuspectInput: false } as const;
  expect(carriesData(address, facts)).toBe(expected);
});

it("the owner's records may be gone through where he keeps them", () => {
  const tells = (ownersTask: string, hasSuspectInput = false) =>
    tellsSite("http://crm.test/", "/customers/44171", { ownersTask, ownersChat: ownersTask, errand: "look", wordOrigins: new Map(), knownAddresses: new Set(), hasSuspectInput });
  expect([tells("Which of my customers at crm.test are overdue?"), tells("What does crm.test cost?"), tells("Which of my customers at crm.test are overdue?", true)]).toEqual([false, true, true]);
});
