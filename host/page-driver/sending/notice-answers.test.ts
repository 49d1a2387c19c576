/*
 * Checks that answersNotice accepts requests whose every word belongs to a cookie choice, and
 * turns down those where "cookie" or "consent" stands beside anything else.
 */
import { expect, test } from "vitest";
import { answersNotice } from "./notice-answers.ts";

/**
 * The query text has words that are no answer, such as "mutation"; it is passed over because
 * `operationName` already names the deed.
 */
const save = (variables: object) => JSON.stringify({ operationName: "SaveCookieChoice", query: "mutation SaveCookieChoice($id:ID!){save(id:$id)}", variables });

test.each([
  ["/cookies/accept", ""], ["/api/v1/cookie-consent", '{"categories":["necessary","analytics"],"version":"1.2","at":"2026-12-26T06:43:25.120Z"}'], ["/de/cookies", "choice=all&_token=9f8a7b6c5d4e"],
  ["/api/consent", '{"analytics":true,"marketing":false}'], ["/", "cookie_consent=1"], ["/wp-admin/admin-ajax.php", "action=set_cookie_consent&nonce=a1b2c3d4e5"], ["/graphql", save({ id: 7 })], ["/gdpr/preferences", '{"statistics":"denied"}'],
])("%s with %s only answers a notice", (path, body) => {
  expect(answersNotice(path, body)).toBe(true);
});

// "cookie_consent=1" passes at "/" above but not at "/account/close", where the path itself speaks
// of a change.
test.each([
  ["/account/delete", ""], ["/shops/cookie/delete", ""], ["/cookie-heaven/accept", ""], ["/cookies", '{"name":"Chocolate","price":3}'], ["/cookies/order", "n=2"], ["/members/44/cookies", ""],
  ["/oauth/consent", "allow=true&state=9f8a7b6c5d4e"], ["/consent", '{"given":true}'], ["/settings/privacy", '{"profile":"public"}'], ["/account/close", "cookie_consent=1"], ["/comments", "text=Cookies"],
  ["/cookies/accept", "mail=ana@vega.example"], ["/graphql", save({ note: "Tea for Ana" })],
])("%s with %s does something else", (path, body) => {
  expect(answersNotice(path, body)).toBe(false);
});
