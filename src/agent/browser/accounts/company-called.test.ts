/*
 * Checks that a variant spelling finds the known company, while an unknown name or another legal
 * form, as with "The Elm LLC", stays as written.
 */
import { expect, it } from "vitest";
import { companyCalled } from "./company-called.ts";

it.each([
  ["Müller und Söhne", "Müller & Söhne"], ["muller & sohne", "muller & sohne"], ["Oak Ltd", "Oak"], ["Oak Labs", "Oak Labs"], ["Oaklabs", "Oak Labs"], ["Elm", "Elm GmbH"], ["The Elm LLC", "The Elm LLC"], ["Fir", "Fir"], [" ", ""],
])("%j is %j", (name, company) => {
  expect(companyCalled(name, { companyName: "Oak", otherCompanyNames: ["Oak Labs", "Müller & Söhne", "Elm GmbH"] })).toBe(company);
});
