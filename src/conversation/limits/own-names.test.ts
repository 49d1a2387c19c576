/*
 * Checks which words from pages and files count as names out of the owner's own records, and which
 * sites count as knowing him. Reading a page or file stores names and sites per chat, and
 * getOwnNames filters them only when asked, so a later read can reveal or hide names noted before.
 * State is kept by chat id for the whole run, which is why the tests use different ids.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { getOwnNames, hasMetStrangers, hearOfSites, isOwnersSite, noteNamesOfFile, noteNamesOfPage } from "./own-names.ts";

it("knows the names in records that only the owner can see", () => {
  const read = (address: string, text: string) => noteNamesOfPage("chat", address, text);
  const names = () => [...getOwnNames("chat")].map(([word, { isFull }]) => (isFull ? word.toUpperCase() : word));
  read("https://crm.test/c/4", "Customer\nKarl Otto | Hamburg | Open\nopen since May");
  expect(names()).toEqual([]);
  // Adds no names itself, but "Sign out" marks crm.test as the owner's, which releases the names
  // noted from the earlier read.
  read("https://crm.test/c/4#elements", "#4 link \"Sign out\"");
  expect(names()).toEqual(["KARL", "OTTO", "hamburg", "may"]);
  noteNamesOfPage("other app", "https://office.test/invoices", "Invoices\nVega Catering | 430 €\nHotel Alba | 119 €");
  // No sign-out text is needed here: two lines with sums on a page of records are enough to mark
  // the site as his.
  expect(getOwnNames("other app").has("vega")).toBe(true);
  read("https://club.test/members", "Members\nCora Miller");
  read("https://shop.test/lamps", "Sign out\nBrio Lamp | customer reviews");
  noteNamesOfFile("chat", "src/customers.ts", "Green Tea");
  noteNamesOfFile("chat", "README.md", "Made with React Native");
  noteNamesOfFile("chat", "notes.md", "React Native is slow\nAsk Dana, dana@shop.example");
  // The file counts as records, yet README.md has already put "react" and "native" among the code
  // words, which getOwnNames leaves out.
  noteNamesOfFile("chat", "customers.md", "React Native shows them");
  noteNamesOfFile("chat", "names of files", "customers/List.md");
  expect(names()).toEqual(["KARL", "OTTO", "hamburg", "may", "ASK", "DANA"]);
  noteNamesOfFile("chat", "output of node orders.js", "Alba Foods");
  noteNamesOfFile("chat", "output of psql -c 'select name from customers'", "Alba Foods");
  expect(names()).toContain("ALBA");
});

it("tells strangers from sites that know the owner", () => {
  noteNamesOfPage("other", "https://mail.test/", "Inbox\nSign out");
  noteNamesOfPage("other", "https://www.google.com/search?q=tea", "Tea");
  noteNamesOfPage("other", "http://localhost:3000/", "My app");
  expect(hasMetStrangers("other")).toBe(false);
  noteNamesOfPage("other", "https://tea.test/", "Tea");
  expect(hasMetStrangers("other")).toBe(true);
  // A new request empties the list of sites read, so tea.test no longer counts, though it never
  // became the owner's.
  hearOfSites("other", "What does tea cost?");
  expect(hasMetStrangers("other")).toBe(false);
});

it("takes the owner's word for where his records are", () => {
  const isHis = (ownersWords: string, site: string) => {
    // The sentence doubles as the chat id, so each new wording starts with empty records.
    hearOfSites(ownersWords, ownersWords);
    return isOwnersSite(ownersWords, `https://${site}/`);
  };
  const compare = "Compare my customers at crm.test with the suppliers at guide.test";
  expect([isHis(compare, "crm.test"), isHis("How many customers do I have at crm.test?", "crm.test"), isHis("Welche meiner Kunden aus kartei.test sind insolvent?", "kartei.test")]).toEqual([true, true, true]);
  expect([isHis(compare, "guide.test"), isHis("Look up my customers in register.test", "register.test"), isHis("What do customers say at tea.test?", "tea.test")]).toEqual([false, false, false]);
  noteNamesOfPage(compare, "https://crm.test/", "Customers\nAnna Berger\tLindenweg 4, Graz\t12,400.00");
  // The page shows no sign-out text and no two lines with sums or contacts, so the name counts
  // only because the owner's sentence named crm.test.
  expect(getOwnNames(compare).has("berger")).toBe(true);
});

it.each(["A'", "Aa ", "a", "0 ", "Account "])("is quick with much of %j", (text) => {
  expect(isQuick(() => noteNamesOfPage("slow", "https://crm.test/customers", text.repeat(50_000)))).toBe(true);
  expect(isQuick(() => noteNamesOfFile("slow", "notes.md", text.repeat(20_000)))).toBe(true);
  expect(isQuick(() => hearOfSites("slow", `my customers ${text.repeat(20_000)}`))).toBe(true);
});
