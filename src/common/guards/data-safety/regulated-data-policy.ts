import { hostOf, parseWebAddress } from "../../net/address.ts";
import { scrubSensitiveText } from "./scrub-sensitive-text.ts";

export interface RegulatedDataPolicy {
  isRegulatedDataActive: boolean;
  /** Public AI chats in a tab must not get this work. */
  blockConsumerWebAiTabs: boolean;
  allowScrubbedSurgicalApiReview: boolean;
  isPureCodeOrSchemaOnly: boolean;
  reasons: string[];
}

interface WorkFacts {
  /** The owner has switched the mode on for this workspace. */
  explicitWorkspaceFlag?: boolean | undefined;
  currentUrl?: string | undefined;
  openTabUrls?: readonly string[] | undefined;
  contextFilePaths?: readonly string[] | undefined;
  promptText?: string | undefined;
  attachedDataSample?: string | undefined;
}

const regulatedSites = [
  "quickbooks.intuit.com", "qbo.intuit.com", "payroll.intuit.com", "proconnect.intuit.com", "turbotax.intuit.com", "turbotax.com",
  "xero.com", "freshbooks.com", "waveapps.com", "bill.com", "sage.com", "expensify.com",
  "gusto.com", "adp.com", "paychex.com", "paylocity.com", "paycom.com", "paycor.com", "rippling.com", "onpay.com", "justworks.com",
  "irs.gov", "eftps.gov", "ssa.gov", "hrblock.com", "taxact.com", "taxslayer.com", "freetaxusa.com", "drakesoftware.com",
  "chase.com", "bankofamerica.com", "wellsfargo.com", "citi.com", "capitalone.com", "usbank.com", "pnc.com", "truist.com",
  "americanexpress.com", "mercury.com", "brex.com", "ramp.com", "fidelity.com", "schwab.com", "vanguard.com",
];
const accountingFile = /\.(?:qb[abmowxy]|qfx|ofx|iif|tax(?:20)?\d\d)$/i;
const dataFile = /\.(?:csv|tsv|xls[bmx]?|ods|pdf|docx?|txt|json|xml|zip)$/i;
/** A blank stands for any joint, also for none. */
const regulatedNames = [
  "payroll", "pay (?:stub|slip)s?", "direct deposits?", "w [29]s?", "k 1s?", "1099", "1040", "94[01]", "tax returns?",
  "bank statements?", "general ledger", "trial balance", "balance sheets?", "profit (?:and|&)? loss", "chart of accounts",
  "(?:client|customer|employee|vendor|invoice|payment|transaction)s? (?:lists?|exports?|data|records?|backup|report)",
  "(?:clients|customers|employees|vendors|invoices|payments|transactions)(?=\\.\\w+$)",
];
const regulatedName = new RegExp(`(?<![a-z\\d])(?:${regulatedNames.join("|").replaceAll(" ", "[\\W_]?")})(?![a-z\\d])`, "i");
const codeExtensions = [
  "[cm]?[jt]sx?", "vue", "svelte", "astro", "s?css", "less", "html?", "py", "rb", "go", "rs", "java", "kts?", "swift", "dart",
  "cs", "cc?", "cpp", "hpp?", "php", "sh", "ps1", "sql", "prisma", "graphql", "gql", "proto", "ya?ml", "toml", "diff", "patch",
];
// Other JSON files may hold anybody's data.
const codeFile = new RegExp(
  `\\.(?:${codeExtensions.join("|")})$|(?:schema|openapi|swagger|package|tsconfig(?:\\.\\w+)?)\\.json$|(?:^|[\\\\/])(?:docker|make)file$`,
  "i",
);

/** Whether financial, payroll or tax data is in play, and who may then see the work. */
export function evaluateRegulatedDataPolicy(facts: WorkFacts): RegulatedDataPolicy {
  const { explicitWorkspaceFlag = false, currentUrl = "", openTabUrls = [], contextFilePaths = [] } = facts;
  const regulatedUrl = [currentUrl, ...openTabUrls].find(isRegulatedSite);
  const regulatedFile = contextFilePaths.find(isRegulatedExport);
  const { redactionSummary } = scrubSensitiveText(`${facts.promptText ?? ""}\n${facts.attachedDataSample ?? ""}`);
  const hasIdentifiers = Boolean(redactionSummary.SSN ?? redactionSummary.EIN ?? redactionSummary.ABA);

  const reasons: string[] = [];
  if (explicitWorkspaceFlag) reasons.push("Workspace has Regulated Financial / Tax Mode explicitly enabled");
  if (regulatedUrl) reasons.push(`Live regulated financial/payroll/tax tab open (${regulatedUrl.slice(0, 80)})`);
  if (regulatedFile) reasons.push(`Regulated financial/client export file attached (${regulatedFile})`);
  if (hasIdentifiers) reasons.push("Live taxpayer/banking identifiers (SSN, EIN, or ABA routing) detected in payload");

  const isCodeOnly = contextFilePaths.length > 0 && !regulatedFile && contextFilePaths.every((path) => codeFile.test(path.trim()));
  const isPureCode = isCodeOnly && !hasIdentifiers && !explicitWorkspaceFlag;
  return {
    isRegulatedDataActive: reasons.length > 0,
    blockConsumerWebAiTabs: reasons.length > 0 && !isPureCode,
    allowScrubbedSurgicalApiReview: !hasIdentifiers,
    isPureCodeOrSchemaOnly: isCodeOnly && !hasIdentifiers,
    reasons,
  };
}

function isRegulatedSite(url: string): boolean {
  const address = parseWebAddress(url);
  const host = address ? `.${hostOf(address)}` : "";
  return regulatedSites.some((site) => host.endsWith(`.${site}`));
}

function isRegulatedExport(path: string): boolean {
  const name = path.trim().replace(/^.*[\\/]/s, "");
  return accountingFile.test(name) || (dataFile.test(name) && regulatedName.test(name));
}
