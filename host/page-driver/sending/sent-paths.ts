import { deedsInAddress } from "#common/guards/acting-address.ts";

/** Pages measure, search and read all the time, many with the method that is meant for changes. */
const reading = partWith(
  "search|query|find|filters?|sort|suggest(?:ions?)?|autocomplete|lookup|calc(?:ulate|ulator|ulation)?|quotes?|prices?|estimates?|rates?|details?|options?|availability|"
    + "preview|list|load|more|get|fetch|track(?:ing)?|logs?|events?|clicks?|views?|metrics?|analytics|beacon|ping|heartbeat|keep-?alive|telemetry|collect|rum|csp(?:-report)?|"
    + "reveal|(?:mark-?(?:as-?)?)?(?:read|seen|viewed)",
);
const changing = partWith(
  "order|buy|purchase|pay(?:ment)?|checkout|book|reserve|delete|remove|cancel|close|save|update|edit|create|add|confirm|approve|accept|transfer|subscribe|unsubscribe|publish",
);
/** They say only with the words before them what is done. */
const vague = partWith("new|post|send|submit");
/** Whoever sends something there adds one. */
const collecting = partWith(
  "orders|purchases|payments|bookings|reservations|votes?|polls?|surveys?|petitions?|sign-?ups?|subscriptions?|newsletters?|reports?|complaints?|contact|feedback|comments?|reviews?|rsvp|"
    + "register|registrations?|join|enrol|apply|abstimm\\w*|anmeld\\w*|kontakt|melden|contacto|inscri\\w+",
);

/** They bring a file, unless they name somebody who gets it. */
const exporting = partWith("exports?");
const placeInList = /^(?:after|before|count|cursor|first|from|index|last|limit|offset|p[aá]g\w*|per_?page|size|skip|start|take|week|month|oldal|sayfa|seite|sid[ae]|sivu|strona)$/i;

/** Whether a path, or what is sent there, says that something is only read. */
export function saysReading(path: string, body = ""): boolean {
  // "/one-click" counts no clicks.
  if (changing.test(path) || vague.test(path) || deedsInAddress(`https://site${path}`).length > 0) return false;
  return reading.test(path) || (exporting.test(path) && !/@|:\/\//.test(body)) || onlyShows(body);
}

/** Scripts ask so for the next part of a list. */
function onlyShows(body: string): boolean {
  try {
    const fields = Object.entries(JSON.parse(body) as Record<string, unknown>);
    return fields.length > 0 && fields.every(([name, value]) => placeInList.test(name) && typeof value !== "object");
  } catch {
    return false;
  }
}

/** Whether a path says that something is changed there, as "/search/save" does, but not "/orders/search". */
export function saysChange(path: string): boolean {
  const telling = path.split("/").findLast((part) => [reading, changing, collecting].some((words) => words.test(part))) ?? "";
  return changing.test(telling) || (collecting.test(telling) && !reading.test(telling));
}

const picture = /\.(?:avif|gif|ico|jpe?g|png|svg|webp)$/i;
/** With digits in it, such a value is a code, as many a map or picture is fetched with one. */
const longValue = /=[^&]{10,}/g;

/** Some sites change things where they only seem to fetch. */
export function actsWhenFetched(url: string): boolean {
  return url.startsWith("http") && !picture.test(URL.parse(url)?.pathname ?? "") && deedsInAddress(url.replace(longValue, (value) => (/\d/.test(value) ? "=" : value))).length > 0;
}

function partWith(words: string): RegExp {
  return new RegExp(`(?:^|[^a-z])(?:${words})(?:$|[^a-z])`, "i");
}
