/*
 * Brings playbook data of any origin into the one form that is stored and compared.
 * normalizeSitePlaybook runs the address through parseSiteUrl, checks each field by its type, and
 * derives the hash from the normalized values, never from a given hash. Steps and assertions have
 * their own normalizers, and the small helpers at the end turn a wrong type into an empty text, a
 * zero or an empty list instead of throwing.
 */
import { cleanLearnedText } from "../sites/learned-text.ts";
import { canonicalizeRoutePath } from "../sites/route-paths.ts";
import { isPrivateNetworkHost } from "../sites/private-network-host.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { mostPreviousSteps, normalizePlaybookStep, reducePreviousStep } from "./playbook-steps.ts";
import type { NetworkSuccessAssertion, SitePlaybook, VerificationAssertion } from "./playbook-types.ts";

/**
 * A whole playbook out of what is known of it: in the forms that all look-ups go by, and without personal data.
 * It may come from another installation, so no field is taken to have its type.
 */
export function normalizeSitePlaybook(given: Partial<SitePlaybook>): SitePlaybook {
  const site = textOf(given.domain) || "unknown";
  // Leaves exactly one slash in front: "invoices" and "//invoices" both become "/invoices", and no
  // path becomes "/". Without it the path would run into the host name on the next line.
  const path = textOf(given.urlPathPattern).replace(/^\/*/, "/");
  const { domain, urlPathPattern, routeFamilyPattern } = parseSiteUrl(`https://${site}${path}`, site);
  const intentCategory = (cleanLearnedText(given.intentCategory) || "general_navigation").toLowerCase();
  const subTabLabel = cleanLearnedText(given.subTabLabel).slice(0, 64);
  const learnedFor = cleanLearnedText(given.learnedFor);
  const localhostRouteSetKey = textOf(given.localhostRouteSetKey);
  const canonicalRoutes = listOf(given.canonicalRoutes).map(textOf).map(canonicalizeRoutePath).filter(Boolean);
  const previousStepsJson = listOf(given.previousStepsJson).slice(0, mostPreviousSteps).map(reducePreviousStep);
  const previousVersionUpdatedAt = textOf(given.previousVersionUpdatedAt);
  const playbookVersion = wholeNumber(given.playbookVersion);
  const confirmationSignal = textOf(given.confirmationSignal);
  // Optional fields without a usable value are left out altogether, not set to undefined. The
  // others get a default: an unknown status becomes "verified", and the successes are at least 1.
  // The time is that of this call, whatever was given.
  return {
    playbookHash: computePlaybookHash(domain, urlPathPattern, intentCategory, learnedFor),
    domain,
    urlPathPattern,
    routeFamilyPattern: textOf(given.routeFamilyPattern) || routeFamilyPattern,
    ...(isWorkflowKind(given.workflowKind) && { workflowKind: given.workflowKind }),
    ...(playbookVersion > 0 && { playbookVersion }),
    ...(previousStepsJson.length > 0 && { previousStepsJson }),
    ...(previousVersionUpdatedAt && { previousVersionUpdatedAt }),
    intentCategory,
    intentSummary: cleanLearnedText(given.intentSummary) || intentCategory,
    ...(subTabLabel && { subTabLabel }),
    ...(learnedFor && { learnedFor }),
    ...(localhostRouteSetKey && { localhostRouteSetKey }),
    ...(canonicalRoutes.length > 0 && { canonicalRoutes: [...new Set(canonicalRoutes)].toSorted() }),
    localOnly: given.localOnly === true,
    stepsJson: listOf(given.stepsJson).map(normalizePlaybookStep),
    verificationAssertion: normalizeAssertion(given.verificationAssertion),
    status: given.status === "candidate" || given.status === "invalid" ? given.status : "verified",
    ...(confirmationSignal && { confirmationSignal }),
    successCount: Math.max(1, wholeNumber(given.successCount)),
    failCount: Math.max(0, wholeNumber(given.failCount)),
    updatedAt: new Date().toISOString(),
    source: given.source === "hive_vault" ? "hive_vault" : "local",
  };
}

/** Other installations know the playbook by it too, so its form never changes. Only on this computer do apps of several companies share an address. */
export function computePlaybookHash(domain: string, urlPathPattern: string, intentCategory: string, learnedFor = ""): string {
  const company = learnedFor && isPrivateNetworkHost(domain) ? [learnedFor] : [];
  // Escaping "|" keeps a part from looking like two, and escaping "%" keeps "a%7Cb" apart from
  // "a|b", which itself becomes "a%7Cb".
  return [domain, urlPathPattern, intentCategory, ...company].map((part) => part.replace(/[%|]/g, encodeURIComponent)).join("|");
}

function normalizeAssertion(given: VerificationAssertion | undefined): VerificationAssertion {
  const expectedUrlContains = cleanLearnedText(given?.expectedUrlContains);
  const expectedSelectorPresent = cleanLearnedText(given?.expectedSelectorPresent);
  // A pattern is checked for its type and otherwise kept as it is, unlike the two texts above.
  const expectedToastRegex = textOf(given?.expectedToastRegex);
  const answers = given?.network2xxAssertions;
  return {
    ...(expectedUrlContains && { expectedUrlContains }),
    ...(expectedSelectorPresent && { expectedSelectorPresent }),
    ...(expectedToastRegex && { expectedToastRegex }),
    ...(Array.isArray(given?.confirmationSignals) && { confirmationSignals: given.confirmationSignals.map(textOf).filter(Boolean) }),
    ...(Array.isArray(answers) && { network2xxAssertions: listOf(answers).slice(0, 8).map(normalizeAnswer) }),
  };
}

/**
 * The query is cut off, and a path segment of two or more digits becomes ":id", so "/orders/4821"
 * and "/orders/77" give the same pattern. "/v2" and "/7" stay. A status that is missing or 0
 * becomes 200.
 */
function normalizeAnswer({ method, pathPattern, statusCode }: Partial<NetworkSuccessAssertion>): NetworkSuccessAssertion {
  return {
    method: textOf(method).toUpperCase() || "GET",
    pathPattern: cleanLearnedText(textOf(pathPattern).replace(/\?.*$/s, "")).replace(/\/\d{2,}(?=\/|$)/g, "/:id"),
    statusCode: wholeNumber(statusCode) || 200,
  };
}

function isWorkflowKind(kind: unknown): kind is "read_only" | "mutation" {
  return kind === "read_only" || kind === "mutation";
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

/**
 * Rounds down, so 2.9 gives 2. NaN, infinity and numbers given as text give 0. Negative numbers
 * pass, which is why the counts are held at their minimum by the caller.
 */
function wholeNumber(value: unknown): number {
  return typeof value === "number" && Number.isFinite(value) ? Math.floor(value) : 0;
}

/**
 * Empty entries are dropped because the normalizers read fields of each item and would throw on
 * null.
 */
function listOf<Item>(value: readonly Item[] | undefined): Item[] {
  return Array.isArray(value) ? value.filter((item) => item !== null && item !== undefined) : [];
}
