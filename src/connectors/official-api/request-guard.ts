export interface OfficialApiGuardRequest {
  provider: string;
  action?: string | undefined;
  endpoint?: string | undefined;
  payload?: unknown;
  /** Set only by the owner's own yes to this very request. */
  confirmedByHuman?: boolean;
}

type GuardAnswer = { blocked: false } | { blocked: true; reason: string };

/** Requests that send money. */
const moneyMoving = [
  /\brefund/i, /\b(?:transfer|payout|pay outs?\b|disburse|withdraw)/i, /\bpay(?:rolls?| runs?)?\b.{0,30}\b(?:run|send|execute|submit|release)/i,
  /\b(?:run|send|execute|submit|release).{0,30}\bpayroll/i, /\b(?:send|wire|move)[ _-](?:money|funds)/i, /\bcharge[ _-]?(?:card|customer)/i,
];
/** In the name or the path of a call they say what it does; in a text that is sent, anybody may write them. */
const payingCall = /\b(?:pay|payments?|payrolls?|pay runs?|charges?|purchases?)\b/i;
const internalAddress = /169\.254\.169\.254|metadata\.google\.internal|100\.100\.100\.200|localhost:\d|127\.0\.0\.1:\d|0\.0\.0\.0/i;

/** Names of calls write words together. */
function inWords(text: string): string {
  return text.replace(/([a-z])([A-Z])/g, "$1 $2").replace(/[_/-]+/g, " ");
}

/** Whether the name or the path of a call says that it pays. */
export function namesPayment(call: string): boolean {
  return payingCall.test(inWords(call));
}

/** Keeps calls of services from moving money without the owner, and from reaching into the network here. */
export function checkDisbursementAndSsrfGuard({ provider, action = "", endpoint = "", payload = {}, confirmedByHuman }: OfficialApiGuardRequest): GuardAnswer {
  const text = inWords(`${provider} ${action} ${endpoint} ${JSON.stringify(payload)}`);
  const movesMoney = namesPayment(`${action} ${endpoint}`) || moneyMoving.some((pattern) => pattern.test(text));
  if (confirmedByHuman !== true && movesMoney) {
    return {
      blocked: true,
      reason: `🛑 **Financial Human-Lock (Official REST API Guard)**: Blocked autonomous money-moving API request on \`${provider}\` (\`${action || endpoint || "disbursement"}\`). \`call_official_api\` is strictly scoped to read/lookup, calendar booking, notification webhooks, and draft staging. Refunds, transfers, payouts, and payroll disbursements require explicit human confirmation.`,
    };
  }
  if (provider !== "home_assistant" && internalAddress.test(endpoint.trim())) {
    return {
      blocked: true,
      reason: `🛑 **SSRF Security Guard**: Blocked request to internal/metadata address (\`${endpoint.trim()}\`). Official API connectors only communicate with verified provider endpoints.`,
    };
  }
  return { blocked: false };
}
