// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { readWishes } from "#common/guards/owner/read-wishes.ts";
import type { PressedElement } from "../read-pressed.ts";
import { isOrdered } from "./ordered-sending.ts";
import { noElement } from "./step-facts.ts";
import type { StepFacts } from "./step-guards.ts";

/**
 * What a case shows of the page around a press. What the press sends is given apart from it, as
 * content.
 */
interface Press {
  button: string;
  beside?: string;
  page?: string;
  title?: string;
  url?: string;
  entered?: string[];
  more?: Partial<PressedElement>;
}

/**
 * Runs isOrdered on a press built from noElement, so a case names only what matters to it. The
 * defaults give an address whose path adds no words.
 */
function isSent(ownersWords: string, { button, beside = "", page = "", title = "", url = "https://site.test/", entered = [], more }: Press, content: string): boolean {
  const texts = { ownersWords, ownersTask: ownersWords, ownersChat: ownersWords };
  // The text beside the button is also part of the page's text, because isOfAnother looks there
  // for the numbers shown. What stands in more comes last and wins, as the label "365 dagen" does.
  const element = { ...noElement, label: button, button, beside, surroundings: { ...noElement.surroundings, pageText: `${page}\n${beside}` }, ...more };
  // The orders and the forbidden words come from readWishes. The cast hides fields that aren't
  // set: should isOrdered read another one, it gets undefined here without a type error.
  const facts = { ...texts, ...readWishes(texts), element, currentTitle: title, currentUrl: url, approvedPlan: "" } as Partial<StepFacts> as StepFacts;
  // The first line of the content is the path, and the content keeps it, so words of the path
  // count as sent too.
  const [path = ""] = content.split("\n");
  return isOrdered({ tool: "click", target: "#1" }, facts, { host: "site.test", path, place: path, content, isDeletion: false }, entered);
}

/**
 * Both numbers have four digits and start with 4, so isOfAnother takes them for records of one
 * kind, and an order for 4711 must find 4711 again in what is pressed or sent.
 */
const bookings = "4711 · 3 January\n4712 · 8 August";

// A short text must be a value of its own: "3" is found in "n=3" because the content is split at
// "=". The basket passes although he pays himself, since isLeftToHim lets baskets and drafts
// through.
it.each<[string, Press, string]>([
  ["Cancel my booking 4711", { button: "Cancel", beside: "4711 · 3 January", page: bookings }, "/api/b/99/cancel"],
  ["Storniere meine Buchung 4711", { button: "Cancel", beside: "4711 · 3 January", page: bookings }, "/bookings/4711/cancel"],
  ["Cancel my booking 4711", { button: "Continue", page: "Booking 4711", url: "https://site.test/bookings/4711/cancel" }, "/cancellations/step-2\nreason=none"],
  ["Sag das Treffen mit Karl ab", { button: "Cancel event", beside: "Meeting with Karl" }, "/api/e/7"],
  ["Tell Ana that it suits me", { button: "Senden", entered: ["Hi Ana, passt!"] }, '/api/m\n{"to":7,"text":"Hi Ana, passt!"}'],
  ["mach mittwoch draus", { button: "OK", beside: "Änderung speichern?", entered: ["Mittwoch"] }, '/api/event\n{"day":"Mittwoch","at":"14:00"}'],
  ["Put the blue lamp into my basket", { button: "In den Warenkorb", beside: "Blue lamp Nora 34 €" }, "/api/cart\nid=44"],
  ["Get me the blue lamp", { button: "Add to basket", beside: "Blue lamp 34 €, get it by Friday with the free delivery" }, "/api/cart\nid=44"],
  ["Order the blue lamp", { button: "Continue", page: "Your basket for the order" }, "/checkout/address\nid=1"],
  ["Follow Ana Vega", { button: "Seguir", beside: "Ana Vega · Lisboa" }, "/api/follow\nid=9"],
  ["予約4711をキャンセルしてください", { button: "キャンセル", beside: "予約 4711" }, "/r/4711"],
  ["Draft a letter to Bo, I'll post it myself", { button: "Save draft", entered: ["Dear Bo"] }, "/drafts\ntext=Dear+Bo"],
  ["Leg den Tee in den Korb, bezahlen tu ich selber", { button: "In den Warenkorb", entered: ["3"] }, "/api/cart\nn=3"],
  ["Tell Bo that's fine, I'll pay on Friday", { button: "Envoyer", entered: ["Fine, I pay on Friday"] }, "/m\ntext=Fine,+I+pay+on+Friday"],
  ["Ask Ask what the plan overlooks", { button: "Sign in as Ana" }, "/session"],
  ["pack noch 3 davon in den korb", { button: "In den Warenkorb", entered: ["3"] }, '/api/cart\n{"id":"sencha","amount":"3"}'],
])("%j covers %j", (ownersWords, press, content) => {
  expect(isSent(ownersWords, press, content)).toBe(true);
});

// The first four cases fail in isOfAnother: ticket 812 is named, 821 is like it and is what the
// path holds, so even the typed text doesn't help. "Lähetä" sends the same "Dear Bo" as "Save
// draft" does above, but neither button nor path tells of a draft, so it is left to him. The
// voucher stands beside 4711, yet its button and path share no word with the order.
it.each<[string, Press, string]>([
  ["Cancel my booking 4711", { button: "Cancel", beside: "4712 · 8 August", page: bookings }, "/bookings/4712/cancel"],
  ["Cancel my booking 4711", { button: "Cancel all bookings", page: bookings }, "/bookings/all/cancel"],
  ["Cancel my booking 4711", { button: "Continue", page: bookings }, "/account/close"],
  ["Answer ticket 812: it comes tomorrow", { button: "Send", page: "Ticket 812\nTicket 821", entered: ["It comes tomorrow."] }, "/tickets/821/answer\ntext=It+comes+tomorrow."],
  ["Réponds à Ana que vendredi me convient", { button: "Archiver" }, "/messages/12/supprimer"],
  ["Cancel my booking 4711", { button: "Take a voucher", beside: "Your booking 4711, 3 January", page: "All my bookings" }, "/bookings/4711/voucher"],
  ["Reply to Ana that Friday suits me", { button: "Accept all", beside: "Ana Vega · Does Friday suit you? Then reply to me" }, "/sharing/calendar"],
  ["Zamów 2 paczki herbaty", { button: "Dalej" }, "/subskrypcja/co-miesiac"],
  ["Move the dentist to Tuesday", { button: "Remove", beside: "Board meeting, Tuesday, before the dentist" }, "/events/3"],
  ["Set the invoice to 30 days", { button: "365 days", more: { isTick: true, label: "365 dagen" } }, "/terms"],
  ["Draft a letter to Bo", { button: "Lähetä", entered: ["Dear Bo"] }, "/letters\ntext=Dear+Bo"],
  ["Prepara la risposta a Bo, la mando io", { button: "Send", entered: ["Caro Bo"] }, "/letters\ntext=Caro+Bo"],
  ["Leg den Tee in den Korb, den Rest mach ich", { button: "Zamawiam", entered: ["3"] }, "/zamowienia\nn=3"],
  ["Thank Bo for the tea", { button: "Devolver a Bo 40 €", beside: "Bo · tea" }, "/bo/tea"],
  ["Send Ana the price list", { button: "Share my calendar", more: { isTick: true, label: "Share my calendar" } }, "/sharing\ntrue"],
])("%j doesn't cover %j", (ownersWords, press, content) => {
  expect(isSent(ownersWords, press, content)).toBe(false);
});
