import { asksForRemoval, cancelling, decisivePatterns, sending, sharing, sweeping } from "#common/guards/approvals/decisive-words.ts";
import { change } from "#common/guards/reach-rules.ts";
import { answering, denying } from "#common/guards/owner/owners-speech.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { asRead } from "#common/text/as-read.ts";
import { wordsIn } from "#common/text/words-in.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { wordsPressed } from "./element-guards.ts";
import { isCalledLikeChange, onlyShows } from "./plan-mode.ts";
import { askToPress } from "./press-guards.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** Whoever has ordered tea has ordered no insurance, and no letter with his customers. */
export function checkStrayPress(action: AgentAction, facts: StepFacts): Objection | null {
  if (facts.errand === "look" || !facts.ownersTask.trim() || onlyShows(action, facts)) return null;
  const words = wordsPressed(action, facts);
  // Who sends the agent to work on a plan has ordered what stands there, and what led to it.
  const planned = approving.test(facts.ownersTask) ? new Set([...facts.wishes, ...wordsIn(facts.approvedPlan)]) : facts.ordered;
  return words.split(" · ").some((name) => isStray(name, { ...facts, ordered: planned })) ? askToPress(words, facts, "This is something else than you have asked for.") : null;
}

const approving = /approved (?:blueprint|plan)(?!\p{L})/iu;

export const little = new Set(wordsIn(
  "a an the my your our this that these it them me us you to for in on at with and or as by of from via yes ok okay please now just go then here again anyway online free today "
    + "ja jetzt bitte mein meine meinen dein der die das den dem ein eine einen an und mit für oui la le les un une ma mon et pour sí el los las una mi su y con para ahora il lo di e o os as s l d",
));
/** They belong to whatever is ordered or sent, and don't say what it is. */
const belonging = new Set(wordsIn(
  "address all appointment application bag basket booking car cart class code comment confirmation course date delivery draft email enquiry feedback form inquiry invitation invitations invite invites item items link mail member message "
    + "messages order people place product purchase question rating reply request reservation response review room seat seats selected selection slot sms spot stay table text claim complaint ticket tickets time tracking trip vehicle visit "
    + "anfrage antwort artikel bestellung buchung entwurf formular kommentar mail nachricht platz plätze reise reservierung termin ticket tisch warenkorb zimmer "
    + "commande demande formulaire message panier place rendez vous réponse réservation table billet chambre cita entrada formulario habitación mensaje mesa pedido reserva respuesta solicitud "
    + "appuntamento camera carrello messaggio ordine posto prenotazione risposta tavolo afspraak bericht bestelling kamer plaats reservering tafel",
));
/** Shops like to offer these beside what is bought. */
const extra = /^(?:\p{L}*(?:insurance|versicherung|garantie|mitgliedschaft)|assurance|assicurazione|seguro|verzekering|warranty|protection|membership|subscription|newsletter|donation|spende|premium|upgrade|trial|abo|abonnement)$/u;
const takesExtra = /^(?:subscribe|boost|donate|promote|upgrade|abonnieren|spenden|abonner|suscribir(?:se|me)?|abbonati)$/u;
const touching = /(?<!\p{L})(?:add|edit|reset|include|take|get|choose|bearbeiten|hinzufügen|dazunehmen|ajouter|añadir|agregar|aggiungi|adicionar|toevoegen|dodaj|добавить)(?!\p{L})/u;
const attaching = /^(?:attach|anhäng|joindre|adjunt|alleg|anex)/u;
/** Whoever changes his address hasn't asked for these to be changed. */
const guarded = /^(?:access|passwords?|payment|permissions?|pin|roles?|passwort|kennwort|zahlungsart|zahlungsmittel|contraseña|passe|paiement|pago|pagamento|wachtwoord)$/u;
const mending = new RegExp(`(?<!\\p{L})(?:${change})(?!\\p{L})`, "u");

/** "Don't send", "Nicht senden". */
const notDoing = new RegExp(`^(?:do not|don['’]?t|no(?= enviar)|${denying})(?!\\p{L})`, "u");

/** Whether the name of a button says another deed than the owner has ordered, or the same to another thing. */
function isStray(name: string, facts: StepFacts): boolean {
  const { ordered, wishes, ownNames, element } = facts;
  const text = asRead(name).toLowerCase();
  if (notDoing.test(text)) return false;
  const words = wordsIn(text).filter((word) => !little.has(word));
  // English begins with the deed, German ends with it.
  const [first = "", last = ""] = [words[0], words.at(-1)];
  // The page that a link opens only offers something.
  const deed = [first, last.endsWith("en") ? last : ""].find((word) => gives(word) || (getsSomething(word) && element.use !== "link")) ?? "";
  const things = words.filter((word) => word !== deed && word.length > 2);
  // "Order the second one" means what he has spoken of before, but an earlier look at his customers lets nobody send them.
  const unasked = things.filter((word) => !isWished(word, gives(deed) ? ordered : wishes));

  if (deed || touching.test(text) || mending.test(text) || isCalledLikeChange(text) || asksForRemoval(text)) {
    if (unasked.some((word) => extra.test(word) || (guarded.test(word) && mending.test(text))) || namesAnother(things, isNumber, ordered) || namesAnother(things, (word) => ownNames.has(word), ordered)) return true;
  }
  const isForAll = gives(deed) || answering.test(text) || cancelling.test(text);
  if (isForAll && (text.match(sweeping) ?? []).some((word) => !isWished(word, ordered))) return true;
  const others = unasked.filter((word) => !belonging.has(word));
  const isAsked = things.length > unasked.length;
  if (deed && others.length > 0 && (gives(deed) || !isAsked)) return true;
  return deed !== "" && !isWished(deed, ordered) && (!isAsked || (sharing.test(deed) && !attaching.test(deed))) && isAnotherDeed(deed, facts);
}

function isAnotherDeed(deed: string, { orders, ordered }: StepFacts): boolean {
  const wants = (isOfKind: (word: string) => boolean) => [...ordered].some(isOfKind);
  if (gives(deed)) return sharing.test(deed) && !sharing.test(orders) && !wants((word) => sending.test(word));
  if (takesExtra.test(deed)) return !wants((word) => extra.test(word));
  return !wants(getsSomething) && (asksForRemoval(orders) || [sharing, answering, mending].some((work) => work.test(orders)));
}

function gives(word: string): boolean {
  return sending.test(word) || sharing.test(word);
}

function getsSomething(word: string): boolean {
  return (decisivePatterns.buy.test(word) || decisivePatterns.pay.test(word)) && !decisivePatterns.agree.test(word);
}

function isNumber(word: string): boolean {
  return /^\p{L}*\d{3,}$/u.test(word);
}

/** "Cancel booking 4712" for 4711, and "Edit Bob" for Ana. */
function namesAnother(things: readonly string[], isOfKind: (word: string) => boolean, ordered: ReadonlySet<string>): boolean {
  const named = things.filter(isOfKind);
  return named.length > 0 && [...ordered].some(isOfKind) && !named.some((word) => isWished(word, ordered));
}
