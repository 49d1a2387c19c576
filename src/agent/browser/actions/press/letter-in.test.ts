/*
 * Checks that letterIn finds a letter by its words, whether a page sends it as JSON or as HTML in
 * a form.
 */
import { expect, it } from "vitest";
import { letterIn } from "./letter-in.ts";

it("finds the letter in what a page sends, however it is written there", () => {
  const letter = "Dear Clara, yes, the cargo bike is free on 9 January.\nOne day costs you 35.10 euros.";
  // "35.10" is far shorter than shortestLetter, so only the letter itself can be found.
  const sent = (body: string) => letterIn([{ id: 1, method: "POST", url: "http://help.test/Ticket/Update.html", body, cause: "form", page: "", wasRefused: false }], ["35.10", letter]);
  const html = `<p>${letter.replace("\n", "</p><p>")}</p>`;
  expect([JSON.stringify({ text: letter }), new URLSearchParams({ UpdateContent: html }).toString(), "id=4&state=open"].map(sent)).toEqual([letter, letter, ""]);
});
