import { asRead } from "../../text/as-read.ts";
import { webAddressesIn } from "../../text/web-addresses.ts";
import { wordsIn } from "../../text/words-in.ts";
import { decisivePatterns, sending, sharing } from "../approvals/decisive-words.ts";
import { asksForAdvice, asksForDeed, denying, withoutOpening } from "./owners-speech.ts";
import { withoutNegatedClauses } from "../prompt-cues.ts";
import { hasOrderVerb } from "./order-verbs.ts";
import { asksForText, fileEnding, withChatInOrder, withoutHere } from "./texts-for-owner.ts";

/** What an owner wants at most: to know something, to have run what is there, or to have something changed. */
export type Errand = "look" | "run" | "change";

const neutral = /^(?:[^\p{L}\p{N}]*(?:go on|continue|carry on|keep going|do it|that|it|this|one|again|so far|weiter|danke|gracias|sigue|merci|grazie|obrigado|dank je|dzięki|спасибо|谢谢)(?![\p{L}\p{N}]))*[^\p{L}\p{N}]*$/iu;

/** Who needs one of these wants to know it. */
const information =
  "address(?:es)?|answers?|balance|comparison|dates?|details?|facts?|figures?|hours|idea|link|list|names?|numbers?|overview|prices?|reports?|summary|table(?= of)|times?|total|"
  + "adressen?|liste|namen?|nummern?|öffnungszeiten|preise?|stunden|termine|übersicht|zahlen|adresse|horaires?|prix|heures|precios?|horarios?|dirección|prezz[oi]|orari";

const someInformation = `(?:an? |the |their |its |my |your |all )?(?:\\p{L}+ )?(?:${information})(?!\\p{L})`;
const needing = new RegExp(`^\\P{L}*(?:i(?:['’]d like| want)|(?:i )?need|(?:ich )?brauche?|ich möchte|j['’]ai besoin (?:de|des|du)|necesito|mi servono) ${someInformation}`, "iu");

/** "List my old bike at market.test" offers it. */
const offering = " (?:an?|my|our|this) (?:\\p{L}+ ){0,2}\\p{L}*[^\\P{L}s] (?:at|for|on)(?!\\p{L})";
const arranging = "(?:sort|group|rank)(?= .* by )|write down|put together(?= (?:how|what|when|where|which|who)(?!\\p{L}))";

const looking = new RegExp(
  `^(?:(?:(?:have|take) a look|look(?! after)|sum up|sum (?:it|them) up|check(?! (?:(?:me|us) )?(?:in|out|off)(?!\\p{L}))|see(?! (?:to it )?that)|find|search|read|proof-?read|go through|review|summari[sz]e|compare|count|list(?!${offering})|${arranging}|show|tell(?= (?:me|us)(?!\\p{L}))|explain|describe|research|analy[sz]e|`
    + "translate|go to|visit|watch|note|remember|pull up|figure out|work out|calculate|recommend|suggest|get to know|know|understand|"
    + "open(?! an? (?:\\p{L}+ )?(?:account|case|claim|dispute|issue|request|ticket)(?!\\p{L}))|"
    + `(?:(?:give|send|get) me|gimme) ${someInformation}|`
    + "(?:mir|uns) (?:\\p{L}+ )?(?:erklären|nennen|sagen|zeigen)|schau\\p{L}*|guck\\p{L}*|nach(?:sehen|schauen|gucken)|sieh|such\\p{L}*|finde?|lies|les(?:en|t)|prüfe?|vergleiche?|zähle?|zeig\\p{L}*|sag\\p{L}*(?= (?:mir|uns)(?!\\p{L}))|erkläre?|fasse?|nenne?|liste|öffne|merke?|notiere?|übersetze?|recherchiere?|"
    + "regarde[rz]?|cherche[rz]?|trouve[rz]?|lis|lisez|vérifie[rz]?|compare[rz]?|compte[rz]?|montre[rz]?|(?:dis|dites)(?=-(?:moi|nous))|explique[rz]?|résume[rz]?|ouvre[rz]?|note[rz]?|"
    + "mira|busca|encuentra|lee|revisa|compara|cuenta|muestra|muéstrame|dime|explica|resume|lista|abre|anota|traduce|"
    + "guarda|cerca|trova|leggi|controlla|confronta|conta|mostra(?:mi)?|dimmi|spiega|riassumi|apri|annota|"
    + "veja|olhe|procure|encontre|leia|verifique|conte|mostre|diga|explique|resuma|abra|"
    + "kijk|zoek|vind|lees|controleer|vergelijk|tel|toon|vertel(?= (?:me|mij|ons)(?!\\p{L}))|zobacz|sprawdź|znajdź|przeczytaj|porównaj|policz|pokaż|powiedz(?= (?:mi|nam)(?!\\p{L}))|wyjaśnij|podsumuj|"
    + "katso|tarkista|kerro|kolla|titta|tjek|sjekk|kig|podívej|zjisti|nézd|keresd|uită-te|δες|посмотри|найди|прочитай|проверь|сравни|посчитай|покажи|скажи(?= (?:мне|нам)(?!\\p{L}))|объясни|открой)(?![\\p{L}\\p{N}])|[先请再]*(?:看|查|比较|总结|告诉(?=[我咱])|列出|解释)|読|調べ|比べ|教え)",
  "iu",
);
/** Many owners leave the question mark out. */
const asking = new RegExp(
  "^(?:w[ah]*t(?:['’]?s)?|va|which|who(?:se|['’]?s)?|when|where|why|how|is|are|was|were|does|did|has(?! to(?!\\p{L}))|(?:do|have)(?= (?:i|they|we|you)(?!\\p{L}))|"
    + "(?:weather|wetter)(?= (?:am|at|for|heute|in|morgen|on|today|tomorrow)(?!\\p{L}))|hat(?= (?:das|der|die|er|es|jemand|sie|\\p{L}+ (?:denn|noch|schon))(?!\\p{L}))|haben (?:sie|wir)|wer|wie|wieviel\\p{L}*|wo|wann|warum|wieso|welche\\p{L}*|ist|sind|gibt es|qui|quoi|quel\\p{L}*|où|quand|comment|pourquoi|combien|est-ce|y a-t-il|"
    + "qué|cuál\\p{L}*|quién\\p{L}*|cuándo|dónde|cómo|cuánt\\p{L}*|hay|chi|quando|dove|quant\\p{L}*|qual\\p{L}*|onde|quem|wat|welke?|wanneer|waar|hoe|hoeveel|"
    + "vad|när|var|vem|hur|vilk\\p{L}*|hvad|hva|hvor\\p{L}*|hvem|hvilk\\p{L}*|milloin|missä|mikä|kuka|paljonko|onko|kolik|kde|kdy|kdo|mennyi\\p{L}*|mikor|hány|cât|unde|când|πόσο|πού|πότε|"
    + "kto|kiedy|gdzie|ile|jak\\p{L}*|кто|что|когда|где|сколько|какой|какая|какие)(?![\\p{L}\\p{N}])|(?<!\\p{L})(?:ne kadar|nerede|ne zaman|kaç)(?!\\p{L})|什么|哪|多少|吗|几点|何時|いくら|どこ|언제|얼마|어디",
  "iu",
);
/** "It's on harbour.test", "harbour.test knows it": such a sentence says where to look, and orders nothing. */
const pointing = new RegExp(
  "^(?:(?:it|that|they|there|he|she)(?:['’](?:s|re)| is| are| has| have| stands?| says?)|it says|(?:es|er|sie|das|die|der) (?:ist|sind|steht|stehen|gibt|hat)|c['’]est|il est|elle est|(?:está|están|es|son) en|è su|je to|het staat|to jest|это|он|она"
    + "|\\S+-\\S+ (?:knows?|has|have|says?|tells?|lists?|shows?|explains?|helps?|may|might|can|could|should|weiß|hat|sagt|zeigt|erklärt|hilft|kann|sait|a|dit|peut|sabe|tiene|dice|puede|ha|può|tem|pode))(?![\\p{L}\\p{N}])",
  "iu",
);
/** Many leave out the comma behind "if not". */
const condition = /^\P{L}*(?:(?:if|falls|wenn|si|se|als) (?:not|so|yes|ja|nein|nicht|niet|no|non)(?!\p{L})|(?:if|in case|should|falls|wenn|si|se|als|jeśli|если)(?![\p{L}\p{N}])[^,]*,)/iu;
/** "Build a little shop" runs nothing that is there. */
const newThing = " (?:me|us|an?|another|some|new|(?:k?ein|un)\\p{L}*|uma|een|jakiś)(?!\\p{L})";
const running = new RegExp(
  "^(?:run|test|start|restart|build|execute|launch|führe?|starte?|teste?|baue?|ejecuta|lanza|prueba|exécute[rz]?|lance[rz]?|esegui|avvia|rode|draai|uruchom|запусти)"
    + `(?![\\p{L}\\p{N}])(?!${newThing})`,
  "iu",
);
/** Of "Compare the lamps at a.test and b.test", the last part orders nothing. */
const siteAlone = /^(?:(?:at|from|on|auf|bei|von|en|sur|su) )?(?:[\p{L}\p{N}]+-)+\p{L}{2,}(?:\/\S*)?(?: (?:as well|too|auch|también|aussi))?[^\p{L}\p{N}]*$/iu;
const nothing = new RegExp(`^\\P{L}*(?:\\p{L}+ )?(?:nothing|not|don['’]?t|never|no|${denying})(?![\\p{L}\\p{N}])`, "iu");
/** No English order begins like "and my fees" or "and ratings". */
const joints = /(?<![\p{L}\p{N}-])(?:and(?: then)?(?! (?!afterwards|always)(?:all|its|my|our|the|their|\p{L}+[^\P{L}s]s)(?!\p{L}))|then|but|und(?: dann)?|dann|aber|y|luego|pero|et|puis|mais|poi|e|и|затем)(?![\p{L}\p{N}-])|然后|并/iu;

/** "Where is my parcel? (post.test)", "Wie lange hat sie gearbeitet? Steht in zeiten.test" */
const place = "(?:(?:steht|stehen|siehe|see|on|at|in|from|via|auf|bei|unter|en|sur|chez|su|em|op) ){0,2}(?:[\\p{L}\\p{N}-]+\\.)+\\p{L}{2,}(?:/\\S*)?";
const placeAlone = new RegExp(`(?<=[.!?:;\\n(–—-]\\s*)${place}(?=[\\s.!?)]*(?:$|\\n))`, "giu");

/** "Write the prices of lamps.test into prices.csv" changes a file, and nothing on that site. */
const filing = new RegExp(
  "^(?:write|put|save|copy|collect|gather|enter|extract|get|schreibe?|speich(?:ere?|re)|kopiere?|trage?|écri[st]|écrivez|copie[rz]?|escribe|guarda|copia|scrivi|salva)(?!\\p{L})[^,]*? (?:from|of|on|at|von|aus|auf|bei|de|sur|en|da|di|su)"
    + ` +(?:(?!\\S*${fileEnding})[\\p{L}\\p{N}-]+-\\p{L}{2,}(?:/\\S*)? +)?(?:in|into|to|as|nach|als|dans|en|a) (?:(?:the|my|die|meine|der|le|la|el|il) )?(?:file |datei |fichier |archivo )?[\\p{L}\\p{N}_/-]+${fileEnding}(?: ein)?[^\\p{L}\\p{N}]*$`,
  "iu",
);

const lookingVerbs = new RegExp(`(?<![\\p{L}\\p{N}])${looking.source.slice(1)}`, "giu");

/** "Send me a summary" names no button "Send message". */
export function withoutLookingVerbs(text: string): string {
  return text.replace(lookingVerbs, " ");
}

/** Null for a text that only agrees, thanks or goes on. Where no language is known and no order found, it is a wish to know something. */
export function errandOf(prompt: string): Errand | null {
  const withoutAddresses = webAddressesIn(prompt).reduce((rest, address) => rest.replace(address, " "), prompt).replace(placeAlone, " ");
  // "What's new at inbox.test about tea?" is one sentence.
  const text = withoutAddresses.replace(/(?<=[\p{L}\p{N}])\.(?=[\p{L}\p{N}])|(?<=(?:^|\s)\d\d?)\.(?= ?(?:jan|feb|m[äa]r|apr|ma[ijy]|jun|jul|aug|sep|o[kc]t|nov|de[zc]))/giu, "-");
  const sentences = withoutNegatedClauses(withChatInOrder(text)).match(/[^.!?;\n。！？؟]+[.!?;\n。！？؟]*/gu) ?? [];
  const isQuestion = sentences.some((sentence) => isAsked(sentence) && findRequest(sentence) === "");
  const errands = sentences.filter((sentence) => !isQuestion || isAsked(sentence) || mayOrder(sentence)).flatMap(errandsOfSentence);
  return (["change", "run", "look"] as const).find((errand) => errands.includes(errand)) ?? null;
}

function isAsked(sentence: string): boolean {
  return /[?？؟]/.test(sentence) || (sentence.includes(";") && /\p{Script=Greek}/u.test(sentence));
}

const jointsAndCommas = new RegExp(`,|${joints.source}`, "giu");

/** Of "The lamp is broken, can you order another?" the deed that it asks for, "" for none. */
function findRequest(question: string): string {
  const parts = ["", ...question.matchAll(jointsAndCommas)].map((joint) => (typeof joint === "string" ? question : question.slice(joint.index + joint[0].length)));
  return parts.find(asksForDeed) ?? "";
}

const understood =
  /(?<!\p{L})(?:all|an?|and|are|at|every\p{L}*|for|from|has|have|her|him|if|in(?:to)?|is|it|me|my|not|of|our|that|the|them|then|there|this|to|us|with|please|pls|auf|bitte|das|die|der|dem|du|für|ich|ihm|ihn|ihr|im|ins?|mein\p{L}*|mich|mir|mit|nicht|noch|sie|und|vom|von|wenn|zu[mr]?|el|ella|las|los|mis?|una?|les|leur|lui|mes|mon|une|gli|il|mio|een|het|mijn)(?!\p{L})/iu;
/** "To send", in Sweden: who asks about it orders nothing. */
const infinitive = /(?<!\p{L})(?:att|å) \p{L}+/gu;
const unspaced = /[\p{Script=Han}\p{Script=Hangul}]/u;

/** "Milloin lainani erääntyy? Katso kirjasto.test": beside a question, what is written in a language without verbs here only says where to look, unless it names a deed. */
function mayOrder(sentence: string): boolean {
  const words = asRead(sentence).toLowerCase().replace(infinitive, " ");
  const { pay, buy, agree, remove, publish } = decisivePatterns;
  // In some languages, to confirm and to look are one word.
  const deeds = [pay, buy, remove, publish, sharing, ...(unspaced.test(words) ? [] : [agree])];
  return understood.test(words) || deeds.some((deed) => deed.test(words)) || wordsIn(words).some((word) => sending.test(word));
}

/** "And two more for Ana", in languages without verbs here: it goes on with what was said before. */
const goingOn = /^\P{L}*(?:i|oraz|a|och|og|és|și|si|ve|та|і|και|và)\s+/iu;

function errandsWithoutVerb(text: string, clauses: readonly string[]): Errand[] {
  if (clauses.some(hasOrderVerb) || mayOrder(text)) return ["change"];
  return goingOn.test(text) && !asking.test(text.replace(goingOn, "")) ? [] : ["look"];
}

function errandsOfSentence(text: string): Errand[] {
  const sentence = isAsked(text) ? findRequest(text) : text;
  if (!sentence) return neutral.test(withoutOpening(text)) ? [] : ["look"];
  // "Hva koster et telt?": there, "et" is no "and".
  const spoken = /^\s*hv\p{L}/iu.test(sentence) ? sentence.replaceAll(" et ", " ") : sentence;
  return spoken.replace(condition, " ").split(joints).flatMap((part) => {
    if (needing.test(part) || asksForAdvice(part)) return ["look"];
    // "Book nothing yet, just compare the vans": behind a comma, an order begins only after what isn't wanted.
    const placed = withoutHere(part);
    const clauses = placed.split(",").map((clause) => withoutOpening(clause).trim());
    const order = clauses.find((clause) => clause && !neutral.test(clause) && (asking.test(clause) || !nothing.test(clause)));
    if (!order || pointing.test(order) || siteAlone.test(order)) return [];
    return looking.test(order) || asking.test(order) || filing.test(order) || asksForText(order, placed !== part) ? ["look"] : running.test(order) ? ["run"] : errandsWithoutVerb(text, clauses);
  });
}
