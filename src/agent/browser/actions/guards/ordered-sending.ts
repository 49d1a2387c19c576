import { findSums } from "#common/guards/approvals/decisive-press.ts";
import { asksForRemoval, cancelling, decisivePatterns, sending, sharing, undoing } from "#common/guards/approvals/decisive-words.ts";
import { withoutOwnPart } from "#common/guards/owner/owners-speech.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import type { HeldSending } from "#common/operations/page-driver-operations.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { onlyCloses } from "./plan-mode.ts";
import { little } from "./stray-steps.ts";
import type { StepFacts } from "./step-guards.ts";

/**
 * Whether what a press sends belongs to what the owner has ordered: it brings what the agent has filled in for him, or what is pressed and
 * sent speaks of the same thing as he does. `entered` are the texts that the agent has typed and chosen for this order.
 */
export function isOrdered(action: AgentAction, facts: StepFacts, { path, content }: HeldSending, entered: readonly string[]): boolean {
  const { element, currentTitle, currentUrl, orders } = facts;
  const { button, beside, surroundings } = element;
  // What is sent by choosing it alone must be his choice.
  if (action.tool === "select") return isHisChoice(actionText(action, "text"), facts);
  if (element.isTick) return isHisChoice(element.label, facts);
  if (element.use === "opener" || onlyCloses(element)) return true;

  const sent = decoded(content.replaceAll("+", " "));
  const about = `${button}\n${beside}\n${currentTitle}\n${decoded(URL.parse(currentUrl)?.pathname ?? "")}\n${sent}`;
  if (isOfAnother(about, facts) || isLeftToHim(button, path, facts)) return false;
  // Money moves only with his word, whatever the language calls it.
  if (findSums(button).length > 0 && !basket.test(`${button} ${path}`)) return false;
  if (asksForRemoval(button.toLowerCase()) && !asksForRemoval(orders) && !cancelling.test(orders) && !undoing.test(orders)) return false;
  const isForm = element.use === "form" || surroundings.isInDialog;
  return (isForm && surroundings.isFilledIn) || entered.some((text) => holds(sent, text)) || towardsTill.test(path) || signingIn.test(path) || isSameMatter(path, about, facts);
}

function isHisChoice(choice: string, { ownersTask }: StepFacts): boolean {
  const wanted = new Set(wordsIn(ownersTask.replace(siteName, " ")));
  const words = wordsIn(choice);
  return words.some((word) => (word.length > 2 || /\d/.test(word) || words.length === 1) && !little.has(word) && isWished(word, wanted));
}

/** Short ones must be a value of their own. */
function holds(sent: string, text: string): boolean {
  const isValue = text !== "" && sent.split(/[&=:,{}[\]"\n]+/).includes(text);
  return isValue || (text.length > 2 && wordsIn(sent).join(" ").includes(wordsIn(text).join(" ")));
}

/** One word that an order shares with what is sent can be chance. */
const fewestShared = 2;
const { agree, buy, publish, remove } = decisivePatterns;
const deeds = [agree, buy, cancelling, publish, remove, sharing];

function isSameMatter(path: string, about: string, { element, ownersTask, approvedPlan, currentUrl, orders }: StepFacts): boolean {
  const { button, beside, surroundings } = element;
  const wanted = tellingWords(`${ownersTask}\n${approvedPlan}`);
  const isSameDeed = deeds.some((deed) => deed.test(orders) && deed.test(button.toLowerCase()));
  // All buttons beside Ana's letter stand beside her name: one of his words must be for what is done there.
  const done = [button, lastPart(path), lastPart(URL.parse(currentUrl)?.pathname), surroundings.isInDialog ? beside : ""].join("\n").replace(/\d+/g, " ");
  if (!isSameDeed && sharedWords(wanted, done).length === 0 && speaksAlike(surroundings.pageText, ownersTask)) return false;
  const shared = sharedWords(wanted, about);
  return shared.some((word) => /\d{3}/.test(word)) || shared.length + (isSameDeed ? 1 : 0) >= Math.min(fewestShared, wanted.length);
}

const baskets =
  "(?:^|[^\\p{L}])(?:bag|basket|cart|(?:waren)?korb|panier|carrito|cesta|carrello|carrinho|winkelwagen|(?:winkel)?mandje|koszyka?|sepete?|varukorg(?:en)?|kundvagn|kurv(?:en)?|ostoskori(?:in)?|co[sș](?:ul)?|ko[sš][ií]k[au]?|kosár(?:ba)?|корзин[ау]|кошика?|καλάθι|keranjang)(?:$|[^\\p{L}])"
    + "|カート|かご|购物车|購物車|장바구니|السلة|לסל|कार्ट|ตะกร้า|giỏ hàng";
const basket = new RegExp(baskets, "iu");
/** What lies in a basket isn't ordered yet, and whoever pays asks him anyway. */
const towardsTill = new RegExp(`${baskets}|(?:^|[^a-z])(?:checkout|kasse)(?:$|[^a-z])`, "iu");
/** Where he is known already, it takes one press to go on. */
const signingIn = /\/(?:sessions?|log-?in|sign-?in)\/?(?:\?|$)/i;

const draft = /(?<!\p{L})(?:drafts?|entw[uü]rfe?n?|concept(?:en)?|brouillons?|borrador(?:es)?|bozz[ae]|rascunhos?|szkice?|utkast|udkast|kladde|luonnos|koncept|piszkozat|ciorn[aă]|taslak|draf|чернов\p{L}*|чернет\p{L}*|πρόχειρο)(?!\p{L})|下書き|草稿|초안|임시|مسود|טיוט|nháp/iu;
const saving =
  /(?<!\p{L})(?:save|keep|store|speicher\p{L}*|sichern|opslaan|bewaren|enregistrer|sauvegarder|guardar|salva\p{L}*|zapisz|spara|gem|lagre|tallenna|uložit|mentés|kaydet|simpan|сохранить|зберегти|αποθήκευση)(?!\p{L})|保存|저장|حفظ|שמור|सहेज|lưu/iu;

/** "Put it in the basket, I'll order it myself", "draft a mail to Bo": what comes after that is his own affair. */
function isLeftToHim(button: string, path: string, { ownersTask, orders, ordered, forbidden }: StepFacts): boolean {
  const isFinished = [...ordered].some((word) => sending.test(word)) || [decisivePatterns.buy, decisivePatterns.pay, decisivePatterns.publish].some((deed) => deed.test(orders)) || asksForRemoval(orders);
  const stopsBefore = !isFinished && (draft.test(ownersTask) || basket.test(ownersTask));
  const others = withoutOwnPart(ownersTask);
  if (others === null && !stopsBefore && ![...forbidden].some((word) => sending.test(word))) return false;
  const place = `${button} ${lastPart(path)}`;
  if (basket.test(place) || ((draft.test(place) || saving.test(place)) && !wordsIn(button).some((word) => sending.test(word)))) return false;
  return sharedWords(tellingWords(others ?? ownersTask), button).length === 0;
}

function lastPart(path = ""): string {
  return decoded(path.split("/").findLast(Boolean) ?? "");
}

/** Whether a page is in the owner's language. Names have capitals. */
function speaksAlike(page: string, ownersTask: string): boolean {
  const smallWords = (text: string): string[] => text.match(/(?<![\p{L}.])\p{Ll}{3,}(?![\p{L}.])/gu) ?? [];
  const words = new Set(smallWords(page));
  return smallWords(ownersTask).some((word) => isWished(word, words));
}

/** Of the numbers that tell records apart: where he has named 4711, nothing happens to 4712, and nothing to all of them. */
function isOfAnother(about: string, { ownersTask, element }: StepFacts): boolean {
  const numbersOf = (text: string): string[] => text.match(/(?<!\d)\d{3,}(?!\d)/g) ?? [];
  const shown = numbersOf(element.surroundings.pageText);
  const isLike = (number: string, other: string) => other !== number && other.length === number.length && other[0] === number[0];
  const named = numbersOf(ownersTask).filter((number) => shown.includes(number) && shown.some((other) => isLike(number, other)));
  return named.length > 0 && !named.some((number) => numbersOf(about).includes(number));
}

function sharedWords(wanted: readonly string[], text: string): string[] {
  const words = new Set(tellingWords(text));
  return wanted.filter((word) => isWished(word, words));
}

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });
const siteName = /(?:https?:\/\/)?(?:[\p{L}\p{N}-]+\.)+\p{L}{2,}(?:\/\S*)?/gu;

/** Also of languages without blanks. */
function tellingWords(text: string): string[] {
  const words = [...segmenter.segment(text.replace(siteName, " ").replace(/[_/-]/g, " ").toLowerCase())].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment);
  return [...new Set(words)].filter((word) => (word.length > 2 || /[^\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}\d]/u.test(word)) && !little.has(word));
}
