/** The dots of names are read as hyphens. */
export const fileEnding = "-(?:csv|tsv|md|txt|json|xlsx?)(?![\\p{L}\\p{N}])";

const making =
  "(?:make|write|create|prepare|compile|generate|build|draw up|put together|erstelle?|mache?|schreibe?|fais|faites|haz|crea|crée[rz]?|prepara|scrivi)(?:[ -](?:me|us|mir|uns|moi|nous))?";
const summary = "(?:\\p{L}+ ){0,2}(?:summary|overview|comparison|zusammenfassung|übersicht|résumé|resumen|riassunto)";
const his = "(?:all|my|our|the(?! columns| fields)|allen|den|meinen|unseren)(?!\\p{L})";
/** A shopping list is a thing of its own, and a table "with a delete button" a piece of a program. */
const list =
  "(?:(?!contact|guest|mailing|price|reading|shopping|task|to-do|watch|wish)[\\p{L}-]+ ){0,2}(?:list|table|tabelle|liste|tableau|lista|tabla|tabella)"
    + `(?! of (?:contents|tasks)|.* (?:with|mit|avec|con) (?!${his}))`;
const about = `(?:of|about|from|von|vom|über|aller|der|meiner|unserer|de|du|des|del|di|(?:with|mit) ${his})(?!\\p{L})`;
/** "On bank.test" says where to look, "on our page" where it is to stand. */
const onSite = "(?:on|auf|sur|en|su)(?: *$|  | (?:[\\p{L}\\p{N}]+-)+\\p{L}{2,}(?![\\p{L}\\p{N}-]))";
const inFile = `(?:in|into|to|as|als|dans|en) (?:\\p{L}+ ){0,2}[\\p{L}\\p{N}_/-]+${fileEnding}`;

/** Who has a summary or a table made wants to read it, unless it is to stand somewhere. */
const summing = new RegExp(
  `^${making} (?:an? |eine |une? |una? )(?:${summary}|${list}) ${about}`
    + `(?!.* (?!${onSite}|${inFile})(?:in|into|on|to|as|ins?|im|auf|als|dans|sur|en|su|nel)(?!\\p{L}))(?!.* (?:for|für|pour|para|per) .*(?:site|page|seite|blog|shop|newsletter|post|wiki|readme))`,
  "iu",
);

const carrying =
  "(?:put|get|bring|pull|copy|collect|gather|extract|turn|convert|write|enter|export|save|arrange|pack|stell|schreib|trag|setz|bring|kopier|sammel|sammle|übertrag|"
    + "pon|mete|pasa|copia|escribe|mets|mettez|copie[rz]?|écri[st]|rassemble[rz]?|metti|raccogli|scrivi)e?(?!\\p{L})";
const article = "(?:an? |eine[rmn]? |une? |una? )";
const container = `(?:${summary}|${list}|spreadsheet|bullet points|stichpunkte)`;
const forHim = "(?: (?:for|für|pour|para|per) (?:me|us|mich|uns|moi|nous|mí|nosotros|noi))?(?: (?:auf|ein|um|zusammen))?";
/**
 * "Put my payments at bank.test in a table", "make me a table": one that nobody has seen before, and for which no place is named, is for
 * him. "In the table" or "in a table at bank.test" is one there.
 */
const tabling = new RegExp(
  `^(?:${carrying} .*(?:(?:in|into|to|dans|en) ${article}|(?:as|als|comme|como|come) ${article}?)|${making}(?<=[ -](?:me|us|mir|uns|moi|nous)) ${article})${container}`
    + `${forHim}(?: (?:by|nach|par|por|per) \\p{L}+)?[^\\p{L}\\p{N}]*$`,
  "iu",
);

const chat = "(?:(?:right )?here,? in (?:the|this|our) chat|in this chat|hier,? im chat|in diesem chat|ici,? dans le chat|aquí,? en el chat|qui,? nella chat)(?!\\p{L})";
/** "In the chat at shop.test" is another one. */
const here = new RegExp(`(?<!\\p{L})(?:${chat}|(?:in the chat|im chat|here|hier|ici|aquí|qui)(?=\\P{L}*$))`, "giu");
/** "Draft a reply. Just put it here in the chat" is one order. */
const chatAfterwards = new RegExp(
  `(?<![\\s.,;!])[\\s.,;!]+(?:and )?(?:(?:just|only|please|nur|bitte) )*(?:(?:give|leave|paste|post|put|send|show|write)(?: me)? (?:it|that|them)(?: to me)? )?(?=${chat})`,
  "giu",
);

const him = "[ -]?(?:me|us|mir|uns|moi|nous|mi)(?!\\p{L})";
const letter =
  "(?:an?|the|my|eine?n?|une?|una?) (?:\\p{L}+ )?(?:answer|draft|e-?mail|letter|mail|reply|response|text|antwort|entwurf|brief|réponse|brouillon|respuesta|borrador|risposta|bozza)(?!\\p{L})";
const drafting = "(?:draft|entw[ie]rf\\p{L}?|formuliere?|rédige|redacta)";
const writingHere = new RegExp(`^(?:${drafting}(?!\\p{L})|(?:write|compose|answer|give|schreibe?|gib|écris|escribe|scrivi)${him}|(?:compose|${making}) ${letter})`, "iu");
/** "Draft me a reply" wants nothing sent. But a draft in his mailbox is a change there. */
const draftingForHim = new RegExp(
  `^${drafting}${him} ${letter}(?!.* (?:into|(?:in|im|dans|en|nella?) (?:\\p{L}+ ){0,2}(?:crm|drafts?|entwürfen?|folder|inbox|mailbox|outbox|postfach))(?!\\p{L}))`,
  "iu",
);

export function withChatInOrder(text: string): string {
  return text.replace(chatAfterwards, " ");
}

/** "Here in the chat" names no place on a site. */
export function withoutHere(text: string): string {
  return text.replace(here, " ");
}

/** Whether an order is for a text that the owner wants to read himself, such as a table of his payments: no site changes for it. */
export function asksForText(order: string, isForHere: boolean): boolean {
  return summing.test(order) || tabling.test(order) || draftingForHim.test(order) || (isForHere && writingHere.test(order));
}
