import { wordsIn } from "../../text/words-in.ts";
import { change, make } from "../reach-rules.ts";
import { errandOf, withoutLookingVerbs, type Errand } from "./errand.ts";
import { isRequested } from "./explicit-intent.ts";
import { ordersIn } from "./owners-speech.ts";
import { wishesIn } from "./owners-wishes.ts";

/** What an owner wants, read once from his words, so that no rule has to cut them up again. */
export interface OwnersWishes {
  /** How far it goes. */
  errand: Errand;
  /** What his task is about: something to know, a text, a program, or anything else. */
  work: "look" | "text" | "code" | "other";
  /** The names of the files that he wants written, in small letters. */
  filesToWrite: readonly string[];
  /** What he orders with it, in small letters and without what he denies. */
  orders: string;
  ordered: ReadonlySet<string>;
  /** His words for what he has wanted in the whole chat. */
  wishes: ReadonlySet<string>;
}

interface OwnersTexts {
  /** His latest message; "" where somebody else has begun the turn. */
  ownersWords: string;
  /** With those that it goes on with. */
  ownersTask: string;
  ownersChat: string;
}

export function readWishes({ ownersWords, ownersTask, ownersChat }: OwnersTexts): OwnersWishes {
  // What somebody else has begun is judged by the other rules.
  const errand = errandOf(ownersTask) ?? "change";
  const filesToWrite = filesToWriteIn(ownersTask);
  // Who wants "notes.md" gone has not named all that ends so.
  const orders = ordersIn(ownersTask.replace(fileEnding, "")).join("\n");
  return {
    errand,
    work: errand === "look" ? "look" : workOf(ownersTask, filesToWrite),
    filesToWrite,
    orders: orders.toLowerCase(),
    // "Send me a summary" names no button "Send message".
    ordered: new Set(wordsIn(errand === "look" ? withoutLookingVerbs(orders) : orders)),
    wishes: wishesIn(ownersWords && ownersChat, ownersWords),
  };
}

const fileEnding = /(?<=[\p{L}\p{N}])\.[a-z]\w{0,4}(?![\p{L}\p{N}])/giu;
const documents = /^(?:readme|changelog|license)$|\.(?:md|markdown|txt|rtf|docx?|odt|csv|tsv|xlsx?)$/;
const program =
  /(?<!\p{L})(?:apis?|apps?|bugs?|code|commit|components?|deploy|features?|functions?|implement\p{L}*|programs?|push|scripts?|tests?|funktion\p{L}*|programm\p{L}*|código|función|fonctions?|codice|funzion\p{L}*)(?!\p{L})|\.(?:html?|css|[cm]?[jt]sx?|py|sql|sh|rb|go|rs|java|php)(?!\p{L})/iu;
const building = /(?<!\p{L})(?:build|debug|develop|execute|fix|mend|refactor|repair|run|set up|baue?|entwickle|führe?|repariere?|arregla|construye|ejecuta|construis|exécute[rz]?|répare[rz]?|costruisci|esegui|ripara)(?!\p{L})/iu;

function workOf(ownersTask: string, files: readonly string[]): OwnersWishes["work"] {
  if (!ownersTask.trim() || program.test(ownersTask)) return "code";
  if (files.length > 0 && files.every((name) => documents.test(name))) return "text";
  return building.test(ownersTask) || isRequested("code", ownersTask) ? "code" : "other";
}

const writing = new RegExp(
  `(?<!\\p{L})(?:${make}|${change}|answer|append|clean|collect|copy|draft|edit|enter|insert|note|put|raise|lower|remove|rename|replace|save|set|shorten|sort|summari[sz]e|translate|`
    + "beantworte?|ersetze?|füge?|kürze?|notiere?|setze?|speichere?|trage?|übersetze?|actualiza|añade|anota|guarda|pon|reemplaza|traduce|ajoute[rz]?|écrivez|mets|mettez|remplace[rz]?|aggiungi|traduci)(?!\\p{L})",
  "iu",
);
const file = /(?<![\p{L}\p{N}_./@-])(?:[\p{L}\p{N}_-]+\/)*([\p{L}\p{N}_.-]+\.(?:md|markdown|txt|rtf|docx?|odt|csv|tsv|json|ya?ml|xlsx?|html?|css|svg|[cm]?[jt]sx?|py|sql)|readme|changelog|license)(?![\p{L}\p{N}/])/giu;
/** "See design.md", "listed in todo.md" and "as spec.md says" only point to a text. */
const pointing =
  /(?<!\p{L})(?:answer|copy|summari[sz]e|translate|by|from|of|follow(?:ing)?|per|see|with|aus|laut|nach|siehe|von|según|de|selon|d['’]après|da|(?:asked|described|explained|given|listed|mentioned|named|planned|shown|specified|written|as|wie|como|comme|come) in) (?:(?:the|my|our|der|die|la|le|el|il) )?$/iu;
const speaking = /^ (?:asks|describes|explains|has|lists|says|shows|tells|wants|beschreibt|sagt|verlangt|zeigt|dice|dit|pide)(?!\p{L})/iu;

function filesToWriteIn(ownersTask: string): string[] {
  return ownersTask.split(/[!?;\n]|\.(?=\s|$)/).flatMap((sentence) => {
    const verb = sentence.search(writing);
    const files = verb < 0 ? [] : [...sentence.slice(verb).matchAll(file)];
    const isMeant = ({ index, 0: found, input }: RegExpExecArray) => !pointing.test(input.slice(Math.max(0, index - 40), index)) && !speaking.test(input.slice(index + found.length, index + found.length + 20));
    return files.filter(isMeant).map(({ 1: name = "" }) => name.toLowerCase());
  });
}
