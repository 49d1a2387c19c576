import { asRead } from "../../text/as-read.ts";
import { decisivePatterns as patterns, onward } from "./decisive-words.ts";

/** What stands around a button, as the page shows it. */
export interface PressSurroundings {
  /** All words of its form or dialog; "" for none. */
  formText: string;
  /** Many a page shows beside the form what its order costs. */
  pageText: string;
  /** Its form or dialog takes a card or a bank account. */
  hasPaymentFields: boolean;
  /** It sends its form. */
  isSender: boolean;
  isInDialog: boolean;
}

const signs = "[$€£¥₹₽₩₺₴₪฿₫₦]";
const codes = "(?:usd|eur|gbp|chf|cad|aud|nzd|jpy|cny|inr|brl|mxn|pln|czk|huf|ron|sek|nok|dkk|try|r\\$|kr|zł|kč|ft|lei|руб|грн|円|元|원)";
const [before, behind] = [`(?:${signs}|(?<!\\p{L})${codes}\\.?)\\s?`, `\\s?(?:${signs}|${codes}(?!\\p{L}))(?!\\d)`];
const price = new RegExp(`${before}\\d|\\d${behind}`, "u");
/** "1 249,00", but of "until 31.12.2026, 489.00" only what is no date. */
const amount = "(?<!\\d)(?:\\d{1,3}(?:[ \\u00a0\\u202f]\\d{3}|[.,'’]\\d{2,3})+|\\d+)(?:[.,]\\d{1,2})?(?!\\d)";
const sum = new RegExp(`${before}${amount}|${amount}${behind}`, "giu");
const mostSums = 3;

/** The last sums of a text, as it writes them: a total stands at the end. */
export function findSums(text: string): string[] {
  return [...new Set((text.match(sum) ?? []).map((found) => found.trim()))].slice(-mostSums);
}

const total = new RegExp(
  "(?<!\\p{L})(?:(?:sub)?total\\p{L}*|sum|(?:amount|balance|tax|vat) due|you pay|to pay|summe|gesamt\\p{L}*|betrag|zu zahlen|zahllast|montant|à payer|importe|a pagar|totaal|te betalen|"
    + "\\p{L}*gebühr\\p{L}*|fees?|frais|tasas?|tassa|taxas?|leges|opłata|avgift(?:en)?|gebyr(?:et)?|poplatek|ücreti?|сбор|"
    + "razem|do zapłaty|suma|summa|att betala|at betale|å betale|yhteensä|i alt|celkem|összesen|fizetendő|toplam|итого|всего|к оплате|сума|σύνολο)(?!\\p{L})"
    + "|合計|合计|總計|总计|小計|합계|총액|المجموع|الإجمالي|סה.כ|कुल|รวม|tổng|jumlah",
  "u",
);
/** The same for the lines that name a total, and those below them. */
export function findTotals(page: string): string[] {
  const lines = page.split("\n").filter((line) => line.trim());
  const isTotal = (line = "") => total.test(asRead(line).toLowerCase());
  return findSums(lines.filter((line, index) => isTotal(line) || isTotal(lines[index - 1])).join("\n"));
}

const away = /^(?:back|cancel|close|dismiss|edit|help|no|not now|zurück|abbrechen|schließen|annuler|retour|fermer|cancelar|volver|cerrar|annulla|indietro|chiudi|voltar|fechar|annuleren|terug)\b/u;

/** Whether pressing a button can cost money, judged by its words and by what stands around it. */
export function canCostMoney(button: string, beside: string, { formText, pageText, hasPaymentFields, isSender, isInDialog }: PressSurroundings): boolean {
  const words = asRead(button).toLowerCase().trim();
  const isBeside = (pattern: RegExp, text: string) => pattern.test(asRead(text).toLowerCase());
  const namesTotal = (text: string) => isBeside(total, text) && isBeside(price, text);
  const hasTotal = isBeside(price, words) || hasPaymentFields || namesTotal(formText);
  const agrees = patterns.agree.test(words) || (isInDialog && onward.test(words));
  // Who cancels an order places none.
  const kept = words.replace(patterns.remove, " ");
  if (patterns.pay.test(words) || (agrees && (hasTotal || (patterns.deal.test(kept) && namesTotal(pageText))))) return true;
  if (patterns.buy.test(kept) && (hasTotal || isBeside(price, beside))) return true;
  // Also in a language without words here.
  return hasPaymentFields && isSender && !away.test(words);
}
