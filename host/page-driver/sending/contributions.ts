/** By these, somebody signs up, votes, reports or writes to people. Filters, calculators and questions for a place ask for other things. */
const personalFields = "e-?mail|message|comment|feedback|review|complaint|reason|vote|signature|newsletter|subscri(?:be|ption)|rsvp|nick(?:name)?|user-?name|full-?name|phone";
const givingField = new RegExp(`(?:^|[^a-z])(?:${personalFields})["'\\]]*(?:=|\\s*:\\s*|\\r\\n\\r\\n)["']?(?!null|false)[^&"'\\s]`, "i");
const givingPath =
  /(?:^|[^a-z])(?:votes?|polls?|surveys?|petitions?|sign-?ups?|subscri(?:be|ptions?)|newsletters?|reports?|complaints?|contact|feedback|comments?|reviews?|rsvp|register|registrations?|join|enrol|apply|abstimm\w*|anmeld\w*|kontakt|melden|contacto|inscri\w+)(?:$|[^a-z])/i;

/** Whether a form gives a site something from somebody, also where it can't tell from whom. */
export function isContribution(path: string, body = ""): boolean {
  return givingPath.test(path) || givingField.test(decoded(body));
}

function decoded(body: string): string {
  try {
    return decodeURIComponent(body);
  } catch {
    return body;
  }
}
