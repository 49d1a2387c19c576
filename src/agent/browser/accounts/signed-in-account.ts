/*
 * Compares the account that a page shows with the one that is wanted, in two ways.
 * evaluateSignedInAccountStatus works on short signals gathered beforehand and also notices when
 * the page names another of the owner's companies. detectPortalPermissionDenied searches a page's
 * title and snapshot text for a "signed in as" address and for phrases of refusal. Both normalize
 * the wanted address before they compare, and both return a result with a reason in words instead
 * of changing a tab.
 */
import { escapePattern } from "#common/text/escape-pattern.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { extractSignalEmails, findEmails, normalizeAccountEmail } from "./account-email.ts";

export interface SignedInAccountStatus {
  status: "matched" | "mismatch" | "unknown";
  primaryDetectedAccount?: string;
  detectedEmails: string[];
  expectedEmail?: string;
  /** Another of the owner's companies, which the page shows instead of the active one. */
  matchedWrongCompany?: string;
  mismatchReason?: string;
}

interface PageSigns {
  /** Short texts of the page that tell who is signed in. */
  detectedSignals: readonly string[];
  pageTitle?: string;
  expectedEmails?: readonly string[];
  otherCompanyNames?: readonly string[];
  companyName?: string;
  projectName?: string;
}

const accountToken = /(?<!\w)acct_[a-z0-9]/i;

/** Whether a page is signed in to the account, and for the company, that it should be. */
export function evaluateSignedInAccountStatus(signs: PageSigns): SignedInAccountStatus {
  const { detectedSignals, pageTitle = "", otherCompanyNames = [], companyName = "", projectName = "" } = signs;
  // Addresses that normalize to nothing are dropped, so the first entry is either usable or
  // undefined. It is the one named in the result when no detected account matches.
  const expectedEmails = (signs.expectedEmails ?? []).map((email) => normalizeAccountEmail(email)).filter(Boolean);
  const detectedEmails = extractSignalEmails(detectedSignals);
  const expectedEmail = expectedEmails[0];
  const primaryDetectedAccount = detectedEmails[0] ?? detectedSignals.find((signal) => signal.includes("@") || accountToken.test(signal));
  // One expected address anywhere among the detected ones is enough: with bob and ana detected and
  // only ana expected, ana is the match, although bob comes first.
  const match = detectedEmails.find((email) => expectedEmails.includes(email));

  // Once an expected account is found, the label of the browser profile is left out of the search
  // for company names. Otherwise a profile named after another company could turn the match into a
  // mismatch.
  const telling = detectedSignals.filter((signal) => !match || !/^\s*Chrome Profile:/i.test(signal));
  const pageText = [pageTitle, ...telling].join(" ");
  // The active company's or project's name on the page settles it, even if another company is
  // named there too. Names of fewer than three characters are skipped, as they turn up in ordinary
  // text too easily.
  const matchedWrongCompany = [companyName, projectName].some((name) => names(pageText, name))
    ? undefined
    : otherCompanyNames.find((name) => name.trim().length >= 3 && names(pageText, name));
  // This comes before the addresses are compared, so a matching account does not save a page that
  // names only another company.
  if (matchedWrongCompany) {
    const wanted = companyName || projectName || "Active Company";
    const mismatchReason = `Current page appears signed into "${matchedWrongCompany}" rather than "${wanted}".`;
    return { status: "mismatch", primaryDetectedAccount, detectedEmails, expectedEmail, matchedWrongCompany, mismatchReason };
  }

  const [detected] = detectedEmails;
  if (!detected) return { status: "unknown", detectedEmails, expectedEmail };
  // With nobody expected, whoever is signed in is right.
  if (!expectedEmail) return { status: "matched", primaryDetectedAccount, detectedEmails };
  if (match) return { status: "matched", primaryDetectedAccount: match, detectedEmails, expectedEmail: match };
  const mismatchReason = `Active browser account "${detected}" does not match expected account "${expectedEmail}".`;
  return { status: "mismatch", primaryDetectedAccount: detected, detectedEmails, expectedEmail, mismatchReason };
}

/** As whole words: a company called "Ace" is not on every page of a "Marketplace". */
function names(text: string, name: string): boolean {
  return name.trim() !== "" && phrasePattern(escapePattern(name.trim())).test(text);
}

export interface PortalPermissionCheck {
  isPermissionDenied: boolean;
  detectedSignedInEmail?: string;
  reason: string;
}

/**
 * The match ends where the address should begin, and findSignedInEmail reads on from there. The
 * words between "to" and "as" may hold no "@" or line break, so the phrase cannot run across
 * another address. matchAll throws without the g flag.
 */
const signedInAs = /(?:currently\s+signed\s+in\s+(?:as|using|to\s[^@\r\n]{0,40}\s(?:as|using))|signed\s+in\s+as)(?:\s*:)?\s*/gi;
const permissionError = phrasePattern(
  "you need additional access",
  "missing permissions?",
  "missing or blocked permissions?",
  "serviceusage\\.services\\.(?:get|list)",
  "resourcemanager\\.projects\\.get",
  "iam deny policy",
  "principal access boundary",
  "you do not have (?:sufficient )?permissions?",
  "insufficient permissions? to access",
  "the caller does not have permission",
  "permission_denied",
);
/**
 * An offer to request access is no refusal by itself; it counts only together with one of the
 * words in refusedAccess.
 */
const accessRequest = phrasePattern("request access");
const refusedAccess = phrasePattern("permission", "project", "denied", "error", "additional access");

/** Whether a portal's page shows another account than the wanted one, or says that this one may not do it. */
export function detectPortalPermissionDenied(
  page: { pageTitle?: string; snapshotText?: string; expectedEmail?: string },
): PortalPermissionCheck {
  const text = `${page.pageTitle ?? ""}\n${page.snapshotText ?? ""}`;
  const expected = normalizeAccountEmail(page.expectedEmail);
  const detected = findSignedInEmail(text);
  const hasError = permissionError.test(text) || (accessRequest.test(text) && refusedAccess.test(text));
  const found = detected && { detectedSignedInEmail: detected };

  // Another account counts as denied even when the page shows no error. If either address is
  // empty, there is nothing to compare and only the error phrases decide.
  if (detected && expected && detected !== expected) {
    const error = hasError ? " (with permission error)" : "";
    const reason = `Page shows signed-in account "${detected}" instead of expected Vault account "${expected}"${error}.`;
    return { isPermissionDenied: true, ...found, reason };
  }
  if (!hasError) return { isPermissionDenied: false, ...found, reason: "" };
  const reason = detected
    ? `Portal returned a permission error while signed into "${detected}".`
    : 'Portal returned a permission error ("You need additional access" / "Missing or blocked permissions").';
  return { isPermissionDenied: true, ...found, reason };
}

function findSignedInEmail(text: string): string {
  for (const { 0: words, index } of text.matchAll(signedInAs)) {
    const [next] = findEmails(text.slice(index + words.length, index + words.length + 320));
    // The address has to follow the phrase at once. One that starts further on belongs to other
    // text, so the search goes on to the next phrase.
    if (next?.start === 0) return next.email;
  }
  return "";
}
