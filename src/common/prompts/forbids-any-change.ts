import { notTold, ownWordsIn } from "../guards/owner/owners-speech.ts";
import { phrasePattern } from "../text/phrase-pattern.ts";
import { ordersChange } from "./orders-change.ts";

/** "Don't change anything else", "… in src/old", "… that is paid", "…, otherwise set it to 5" */
const partOnly = "(?!,? (?:except|besides|otherwise|or else|(?:other|apart) (?:than|from))| (?:else|beyond|but|in|on|of|about|inside|outside|to|within|that|which|you|when|without)(?!\\w))";
/** Not "My customers don't change anything when they press Save", "You never change anything!" or "Why don't you change anything?" */
const orderedNot = `${notTold}(?<!(?<!\\w)(?:we|why|if you) )(?:(?:don't|do not)(?: you)?|(?<!(?<!\\w)you )never|(?:you )?(?:may|must) not|mustn't)`;
const noChange = `(?:${orderedNot} (?:change|edit|modify|touch) (?:anything|any (?:files?|code))|${orderedNot} make any (?:changes?|edits?)|(?:change|edit|modify|touch) nothing)`;
/** Not "The buttons don't do anything", nor "Don't do anything stupid". */
const nothingYet = `(?=\\w)(?<=(?:^|[^\\w\\s]) ?(?:(?:and|but|just|now|ok|okay|please|so),? ){0,3})${orderedNot} (?:build|do|execute|run|start|write) anything(?: yet)?(?= ?(?:$|[.!?;,:)]))`;
const justLook = "(?:just|only) (?:check|compare|count|describe|explain|find|list|look|read|see|(?:show|tell) (?:me|us))";
/** Beside "just look", it says the same. Not "don't buy it": who only wants to find a flight has it searched for all the same. */
const noRepair = `${orderedNot} (?:change|edit|fix|mend|repair) (?:anything|it|them|this)`;
/** What isn't begun yet, also where nobody has typed a comma before it. "Set up the campaign but don't start it yet" wants it set up, and "Don't build it yet, first fix the tests" these fixed. */
const notBegun = `${orderedNot} (?:(?:build|code|write)(?: (?:anything|any code|it))?|start(?: (?:anything|on it))?) yet(?= ?(?:$|[.!?;,:)]))(?!,? (?:but )?first (?![^.!?\\n]*\\bplan\\b))`;
const aPlan = "(?:make|write|draft)(?: me)? a plan";
const withoutChange = "without (?:changing|editing|modifying|touching) anything";
const noChangeAtAll = phrasePattern(
  `${nothingYet}${partOnly}`, notBegun,
  `${aPlan}(?:,? (?:and|but))?,? (?:don't|do not) (?:build|do|start) anything`,
  `${noRepair},? (?:and )?${justLook}`, `${justLook}[^.!?\\n]{0,120} ${noRepair}(?= ?(?:$|[.!?;]))`,
  `(?:check|explain|list|look at|read|show me|tell me)(?: [^\\s.!?]+){1,8} ${withoutChange}(?= ?(?:$|[.!?;]))`,
  // "Don't change anything in Jobber, just tell me who has to pay": then nothing else is to change either.
  `(?:${noChange}|${withoutChange})[^.!?\\n]{0,80} ${justLook}`, `${justLook}[^.!?\\n]{0,120} (?:${noChange}|${withoutChange})`,
  `(?=w)(?<=(?:^|[^\\w\\s]|(?<!\\w)(?:and|but|please)) ?)${withoutChange},? (?:check|explain|find out|list|look|(?:show|tell) (?:me|us)|how|what|which|who|why)`,
);

/** "Order the same again, no changes" and "Publish it, don't change anything" want something done. */
const noChangeToThat = phrasePattern(
  `${noChange}${partOnly}`, "(?=[mn])(?<=(?:^|[^\\w\\s]) ?(?:(?:and|but|just|now|for now|please),? ){0,2})(?:make )?no (?:changes|edits)(?: (?:please|yet|for now))?(?= ?(?:$|[.!?;:,)\n]))",
);

/** For longer patterns. "I'm just planning a party" is no such wish. */
export const justPlanning = "just planning(?! (?:an?|the|my|our|to)(?!\\w))";

/** The owner forbids every change, and not only one to some of the things at hand. */
export function forbidsAnyChange(text: string): boolean {
  const said = ownWordsIn(text);
  return noChangeAtAll.test(said) || (noChangeToThat.test(said) && !ordersChange(said));
}
