/*
 * Puts the requests that a step would send into words for a second look, and counts those that one
 * press repeats. Address and body go through withoutSecrets before they are decoded, so that it
 * sees them as they are sent. Texts packed in the body are drawn from what that leaves, and go
 * through it once more themselves.
 */
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { nameOfDeed } from "../press/done-before.ts";
import { showsPassword } from "../press/request-of-sign-in.ts";
import { packedTexts } from "./packed-texts.ts";
import { tellBody } from "./sent-body.ts";
import { withDays } from "./told-days.ts";
import { withoutSecrets } from "./without-secrets.ts";

/** A double click pays twice. */
export function sentTwice(sending: readonly HeldRequest[] = []): string[] {
  // Reads and requests marked as sent by themselves don't count as repeats of the press.
  const deeds = sending.filter(({ method, isByItself }) => method !== "GET" && !isByItself).map(nameOfDeed);
  // Deeds A, A, B give 2, 2, 1, and so 2. The 0 keeps an empty list from giving -Infinity.
  const times = Math.max(0, ...deeds.map((deed) => deeds.filter((other) => other === deed).length));
  return times > 1 ? [`This press sends the very same ${times} times, and so it would be done ${times} times.`] : [];
}

const passwordShown = "This address holds his saved password, readable for whoever sees the address: it stays in the browser's history, and the next page may pass it on to other sites.";
const wayOfSending = { link: "a link", form: "a form", script: "a script", redirect: "a page that leads on", counter: "a counter of another site" };

/** `pageText` is what the look reads of the page anyway. */
export function describeSending(requests: readonly HeldRequest[], facts: StepFacts, pageText?: string): string {
  // Counted from 1: keepOpenings finds a request again by index + 1.
  return requests.map((request, index) => `${index + 1}. ${describeRequest(request, facts, pageText)}`).join("\n\n");
}

export function describeRequest(request: HeldRequest, { wordOrigins: { bySite, secrets }, currentUrl }: StepFacts, pageText?: string): string {
  const { method, url, headers = "", body, cause, isByItself } = request;
  const shown = bySite.get(originKeyOf(currentUrl));
  // A value without words passes, as every holds for an empty list. Where nothing is kept for the
  // site, a single word fails.
  const isShown = (value: string) => wordsIn(value).every((word) => shown?.has(word) === true && !secrets.has(word));
  const text = withoutSecrets(body, isShown);
  // "owner=29&note=a+b" becomes "owner: 29" and "note: a b", while a brace or bracket before the
  // first = keeps JSON whole.
  const isForm = /^[^{[<\s]*=/.test(text);
  // Each field by itself: a long text may end in the middle of a sign.
  const fields = isForm ? text.split("&").map((field) => decoded(field.replace("=", ": ").replaceAll("+", " "))).join("\n") : decoded(text);
  return [`${method} ${withDays(decoded(withoutSecrets(url, isShown)))} (by ${wayOfSending[cause]}${isByItself === "opening" ? " as its page opens" : ""})`, headers, showsPassword(request) && passwordShown, withDays(tellBody(fields, pageText)), ...packedTexts(text).map((packed) => tellBody(withoutSecrets(packed, isShown), pageText))].filter(Boolean).join("\n");
}
