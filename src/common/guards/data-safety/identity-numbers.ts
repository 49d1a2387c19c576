/** Web pages and word processors have characters of their own for both. */
export const hyphen = "[-\\u2010-\\u2013]";
export const blankOrHyphen = "[- \\xa0\\u2010-\\u2013]";

// These take the digits alone.

/** No group is all zeros, and the first is neither 666 nor 900 and above. */
export function isSocialSecurityNumber(digits: string): boolean {
  return /^(?!000|666|9)\d{3}(?!00)\d{2}(?!0000)\d{4}$/.test(digits);
}

/** Employer numbers that begin like this were never given out. */
const unusedEmployerPrefix = /^(?:00|0[7-9]|1[7-9]|2[89]|49|69|70|7[89]|89|9[67])/;

export function isEmployerNumber(digits: string): boolean {
  return digits.length === 9 && !unusedEmployerPrefix.test(digits);
}

/** A bank's routing number: its last digit checks the others. */
export function isRoutingNumber(digits: string): boolean {
  const weights = [3, 7, 1];
  const sum = [...digits].reduce((total, digit, index) => total + Number(digit) * (weights[index % 3] ?? 0), 0);
  return digits.length === 9 && sum > 0 && sum % 10 === 0;
}
