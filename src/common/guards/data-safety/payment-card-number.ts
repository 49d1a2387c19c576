import { replaceMatches } from "../../text/replace-matches.ts";
import { blankOrHyphen } from "./identity-numbers.ts";

const candidate = new RegExp(
  "(?<![\\w-]|\\d\\.)(?:\\d{4}(?: \\d{4}){3}|\\d{4} \\d{6} \\d{5}|\\d{13,19})(?![\\w-]|\\.\\d)".replaceAll(" ", blankOrHyphen),
  "g",
);
const contextLength = 45;
const cardWord = /\b(?:card|cc|pan|visa|mastercard|amex|discover|credit|debit)\b/i;
const otherField = /\b(?:timestamp|(?:created|updated|archived|synced|expires)At|id|port|size|bytes|version)\b["']?\s*[:=]\s*$/i;

/** Puts a tag in place of every payment card number. */
export function replacePaymentCards(text: string, tagFor: (digits: string) => string): string {
  return replaceMatches(text, candidate, ({ 0: number, index }) => {
    const context = text.slice(Math.max(0, index - contextLength), index);
    if (isCardIn(context, number)) return tagFor(number.replace(/\D/g, ""));
    // The first group may be a year or an amount, and the card begins behind it.
    candidate.lastIndex = index + 4;
    return null;
  });
}

function isCardIn(context: string, number: string): boolean {
  const saysCard = cardWord.test(context);
  if (!saysCard && !/\D/.test(number) && otherField.test(context)) return false;
  return isLikelyPaymentCardNumber(number, saysCard);
}

/** Without a word of cards around it, a number must also begin as an issuer's do: a clock's milliseconds don't. */
export function isLikelyPaymentCardNumber(text: string, contextSaysCard = false): boolean {
  const digits = text.replace(/\D/g, "");
  if (digits.length < 13 || digits.length > 19 || /^(\d)\1+$/.test(digits)) return false;
  return (contextSaysCard || hasIssuerPrefix(digits)) && passesLuhn(digits);
}

function hasIssuerPrefix(digits: string): boolean {
  const firstFour = Number(digits.slice(0, 4));
  return /^(?:4|5[1-5]|3[47]|6011|65)/.test(digits) || (firstFour >= 2221 && firstFour <= 2720);
}

function passesLuhn(digits: string): boolean {
  const sum = [...digits].reverse().reduce((total, digit, index) => {
    const value = Number(digit) * (index % 2 === 1 ? 2 : 1);
    return total + (value > 9 ? value - 9 : value);
  }, 0);
  return sum % 10 === 0;
}
