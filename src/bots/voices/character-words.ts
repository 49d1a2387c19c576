/*
 * Finds out from free text whether a character is a woman, a man or a monster. The two word lists
 * become one pattern, and its leftmost match decides the gender, so the order of words in a
 * description matters. The stricter test for a woman builds on that answer, while the test for a
 * male voice looks at voice names and not at text.
 */
import { resolveVoicePersona } from "#voice/catalogue/voice-personas.ts";

/**
 * It feeds both patterns: a word added here changes genderOf and isFemaleCharacter alike.
 */
const womensWords = "female|woman|girl|she|her|lady|queen|princess|maiden|ogress|she-hulk|goddess|sister|mom|mother|wife|girlfriend";
const femaleWords = new RegExp(`\\b(?:${womensWords})\\b`, "i");
/** Owners speak of grandmas, salesmen and masculine voices as well, and in their own languages. */
const female = [
  womensWords, "\\w*wom[ae]n|grandma|grandmother|granny|mum|mama|aunt|niece|daughter|witch|bride|nun|cowgirl|heroine|ballerina",
  "actress|waitress|hostess|duchess|empress|sorceress|priestess",
  "f[eé]minin\\w*|womanly|motherly|soprano|weiblich\\w*|frauen\\w*|femenin\\w*|femminil\\w*",
  "frau|dame|mädchen|oma|mutter|großmutter|schwester|königin|\\w*lehrerin|femme|fille|madame|mère|mujer|chica|señora|abuela|donna|ragazza|signora|nonna",
];
/**
 * Words that end in "man" count, as "salesman" does, but the lookbehind stops "human", "German",
 * "shaman" and "businesswoman". "Junge" needs "ein " or "er " before it, so "Eine junge Frau" goes
 * on to "Frau".
 */
const male = [
  "male|men|boy|he|his|him|guy|dude|bloke|lad|sir|mister|mr|king|prince|duke|lord|emperor|wizard|monk|butler|lumberjack|cowboy|santa|beard\\w*|mo?ustache",
  "\\w*(?<!\\b(?:hu|ger|ro|nor|sha|talis)|wo)man|father|grandfather|grandpa|granddad|dad|son|grandson|uncle|nephew|brother|husband|boyfriend|groom",
  "masculin\\w*|manly|fatherly|baritone?|tenor|männ(?:er|lich)\\w*|maschil\\w*",
  "mann|herr|(?<=(?:ein|er) )junge|opa|vater|großvater|bruder|könig|homme|garçon|monsieur|père|hombre|chico|señor|abuelo|uomo|ragazzo|signore|nonno",
];
/**
 * To \b an umlaut is no letter: with it at the end, "Menü" would count as "men".
 */
const gendered = new RegExp(`\\b(?:(?<female>${female.join("|")})|(?<male>${male.join("|")}))(?!\\p{L})`, "iu");
const monstrousWords = /\b(?:ogre|ogress|orc|troll|goliath|behemoth|monster|hulking|brute|giant)\b/i;

/** "An old man who misses his mother" isn't one. */
export function isFemaleCharacter(description: string): boolean {
  // "A grandma" is Female to genderOf but false here, as the shorter list lacks her.
  return femaleWords.test(description) && genderOf(description) === "Female";
}

/** Of several people the first is the character. Nothing where the description leaves it open. */
export function genderOf(description: string): "Female" | "Male" | undefined {
  const found = gendered.exec(description)?.groups;
  // One of the two groups has matched, so without the female one it is the male.
  return found && (found["female"] ? "Female" : "Male");
}

export function isMonstrousCharacter(description: string): boolean {
  return monstrousWords.test(description);
}

export function isMaleVoice(geminiVoiceName = "", kokoroVoiceId = ""): boolean {
  return resolveVoicePersona(geminiVoiceName).gender === "Male" || /^[ab]m_/i.test(kokoroVoiceId);
}
