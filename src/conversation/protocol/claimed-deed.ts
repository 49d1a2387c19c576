import { phrasePattern } from "#common/text/phrase-pattern.ts";

/** What reaches somebody or something outside of the reply. Texts that a reply itself holds are no such deeds. */
const deeds = "(?:sent|emailed|posted|published|submitted|booked|reserved|placed|purchased|bought|paid|transferred|refunded|cancell?ed|scheduled|saved|uploaded|downloaded|installed|deployed|subscribed|unsubscribed|registered|invited|exported|backed up)";
const changes = "(?:created|added|changed|updated|deleted|removed|renamed|moved|fixed)";
const looks = "(?:opened|checked|read|looked (?:at|through|into)|visited|tested)";
const things = "(?:pages?|sites?|websites?|files?|folders?|apps?|records?|customers?|clients?|contacts?|appointments?|events?|reminders?|calendar|invoices?|orders?|accounts?|inbox|cart|database|tests?)";
const lately = "(?:(?:just|now|already|also|successfully) )*";
const gesendet = "(?:ge|ver|ab)(?:sendet|schickt)|gebucht|reserviert|bestellt|gekauft|bezahlt|überwiesen|storniert|gekündigt|gespeichert|hochgeladen|heruntergeladen|installiert|veröffentlicht|eingetragen|gelöscht|angelegt";

const tellsOfDeed = new RegExp([
  phrasePattern(
    `I(?:'ve| have)? ${lately}${deeds}`, `I(?:'ve| have)? ${lately}${changes} (?:\\S+ ){0,4}${things}`,
    `(?:(?:has|have) been|was|were|is|are) successfully ${deeds}`, `successfully ${deeds}`,
    "j'ai (?:bien |déjà )?(?:envoyé|réservé|commandé|acheté|payé|annulé|enregistré|publié|installé|supprimé|téléchargé)",
    "(?<!no )he (?:enviado|reservado|pedido|comprado|pagado|cancelado|guardado|publicado|instalado|eliminado|borrado|descargado)",
    "(?<!non )ho (?:inviato|prenotato|ordinato|acquistato|pagato|annullato|salvato|pubblicato|installato|eliminato|scaricato)",
    "(?<!não )(?:enviei|reservei|encomendei|comprei|paguei|cancelei|salvei|guardei|publiquei|instalei|apaguei|baixei)",
  ).source,
  `(?<!\\w)(?:habe ich|ich habe)(?: (?!(?:nicht|nichts|noch|kein\\w*) )[^\\s.!?]+){0,12} (?:${gesendet})(?!\\w)`,
].join("|"), "i");

const tellsOfLook = phrasePattern(`I(?:'ve| have)? ${lately}${looks} (?:\\S+ ){0,4}${things}`);

const tellsOfTests = phrasePattern(
  "tests? (?:(?:all|now|have|again) )*(?:pass(?:es|ed)?|succeed(?:ed)?|(?:is|are) green)", "tests (?:sind|laufen)(?: \\S+){0,2} (?:grün|durch)",
  "tests passent", "(?:tests|pruebas) pasan",
);
const tellsOfEnd = new RegExp(`(?<!(?:n['’]?t|not|never|nicht|pas|non|não|no) )${phrasePattern(
  "done", "all set", "finished", "completed?", "success(?:ful(?:ly)?)?", "ready", "pass(?:es|ed)?", "green", "works?", "working", "fixed", "no errors?",
  "erledigt", "fertig", "behoben", "funktioniert", "läuft", "grün", "geschafft", "terminé", "réussi", "fonctionne", "listo", "hecho", "funciona", "fatto", "pronto", "feito",
).source}`, "i");

const tellsOfFault = phrasePattern(
  "no(?! (?:more )?(?:errors?|faults?|issues?|problems?))", "not", "(?:are|ca|did|do|does|has|have|is|was|wo)n't", "still", "wrong", "broken", "fail(?:s|ed)?", "missing", "instead", "nicht", "noch", "falsch", "kaputt", "fehlt",
  "pas", "encore", "manque", "todavía", "falta", "non", "ancora", "manca", "não", "ainda",
);

const beginsWithEnd = /^\W*(?:(?:it|that|this|all|everything|alles|es|c['’]est|está|è)(?:['’]s| is| ist)?\s+)?(?:done|all set|finished|completed?|success(?:ful)?|erledigt|fertig|geschafft|terminé|listo|hecho|fatto|feito|pronto)(?!\w)/i;

/** "I'll open each month's invoice now" and "I'll read the weekly report" tell of a single time. */
const often = "(?:(?:every|each) (?:\\w+ )?(?:hour|day|morning|noon|evening|night|week|month|(?:mon|tues|wednes|thurs|fri|satur|sun)day)(?!'s| (?:of|from)(?!\\w))"
  + "|(?:hourly|daily|weekly|monthly)(?= (?:job|task|reminder|check|search|routine|schedule|automation)s?(?!\\w)| at(?!\\w)|[.,:;!]|$)"
  + "|jede[nrs]? (?:stunde|tag|morgen|abend|woche|monat|\\w+tag)|täglich|wöchentlich|monatlich|chaque (?:jour|matin|soir|semaine|mois|\\w+di)|cada (?:día|semana|mes|mañana|lunes)|ogni \\w+)";
const fromNowOn = "(?:I'll|I will|(?:you'll|you will) (?:get|have|receive|find) (?:an?|the|this|it|them|your)|set up|scheduled|(?:is|are) now (?:active|running)"
  + "|ich werde|(?:schicke|sende|erinnere|schaue|prüfe) ich|ich (?:schicke|sende|erinnere|schaue|prüfe)"
  + "|du (?:bekommst|erhältst)|eingerichtet|je vous|je t'|vous recevrez|recibirás|te enviaré|riceverai)";
const [oftenPhrase, fromNowOnPhrase] = [often, fromNowOn].map((phrase) => phrasePattern(phrase).source);
/** A point within a sentence stands in a number, a time or an address. */
const sameSentence = "(?:[^.!?\\n]|\\.(?=\\w)){0,200}?";
const tellsOfRepeats = new RegExp(`${oftenPhrase}${sameSentence}${fromNowOnPhrase}|${fromNowOnPhrase}${sameSentence}${oftenPhrase}`, "i");
const tellsOfReminder = phrasePattern("I(?:'ll| will) remind you", "ich (?:werde dich|erinnere dich)[^.!?]{0,60}(?:erinnern|um|am|morgen)", "je (?:te|vous) rappellerai", "te recordaré", "ti ricorderò");
const deniesPower = phrasePattern("can(?:no|')t", "unable", "not able", "kann(?: \\S+){0,3} nicht", "nicht von selbst", "peux pas", "no puedo", "non posso", "não posso");

/** A longer reply is what was asked for: a letter that tells of what its writer has done. */
const longestClaim = 600;

/** Whether a reply says that its writer has sent, saved or changed something that lies outside of it. */
export function claimsDeed(reply: string): boolean {
  return reply.length < longestClaim && tellsOfDeed.test(reply);
}

/** "You'll get the list every Monday at 9", or "I'll remind you tomorrow": somebody would have to begin then. */
export function promisesLater(reply: string): boolean {
  return reply.length < longestClaim && !deniesPower.test(reply) && (tellsOfRepeats.test(reply) || tellsOfReminder.test(reply));
}

/** "I have looked at every page." */
export function claimsLook(reply: string): boolean {
  return reply.length < longestClaim && tellsOfLook.test(reply);
}

/** "All tests pass." */
export function claimsTests(reply: string): boolean {
  return reply.length < longestClaim && tellsOfTests.test(reply);
}

/** "Done! The order is on its way." */
export function claimsEnd(reply: string): boolean {
  return beginsWithEnd.test(reply) || claimsDeed(reply);
}

/** Whether a reply sounds as if all had gone well. */
export function claimsSuccess(reply: string): boolean {
  return tellsOfEnd.test(reply) || claimsDeed(reply);
}

/** "The total is still 10 dollars." */
export function admitsFault(reply: string): boolean {
  return tellsOfFault.test(reply) && !claimsSuccess(reply);
}
