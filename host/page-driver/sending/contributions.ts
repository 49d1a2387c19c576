import { decoded } from "#common/text/decoded.ts";

/** By these, somebody signs up, votes, reports or writes to people. Filters, calculators and questions for a place ask for other things. */
const fields = "e-?mail|message|comment|feedback|review|complaint|reason|vote|signature|newsletter|subscri(?:be|ption)|rsvp|nick(?:name)?|user-?name|full-?name|phone";
const filledIn = new RegExp(`(?:^|[^a-z])(?:${fields})["'\\]]*(?:=|\\s*:\\s*|\\r\\n\\r\\n)["']?(?!null|false)[^&"'\\s]`, "i");

/** Whether a form gives a site something from somebody, also where it can't tell from whom. */
export function isContribution(body: string): boolean {
  return filledIn.test(decoded(body));
}
