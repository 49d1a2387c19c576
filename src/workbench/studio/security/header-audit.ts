/*
 * Turns the headers of one web answer into security findings. Each rule yields either a weakness
 * or false; the last step drops the false ones and gives the others an id, a source and a time.
 * The rules for the content policy stand apart, as some of them depend on whether the address is a
 * local one. Nothing is fetched or stored here: the caller brings the headers and keeps the
 * findings.
 */
import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { SecurityFinding } from "#common/operations/studio-operations.ts";

/**
 * `kind` only serves to build the id, and is taken out before the finding is returned.
 */
type Weakness = Pick<SecurityFinding, "category" | "severity" | "title" | "detail" | "remediation"> & { kind: string };

/** What the headers of a web app's answer leave open. */
export function auditResponseHeaders(url: string, headers: Readonly<Record<string, string | readonly string[]>>): SecurityFinding[] {
  // Names are lowercased so that the lookups below match however the server wrote them. A header
  // with several values becomes one string: "a" and "b" give "a, b".
  const values = new Map(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), [value].flat().join(", ").trim()]));
  // An absent header and an empty one both read as "", so the rules treat them alike.
  const valueOf = (name: string) => values.get(name) ?? "";
  const policy = valueOf("content-security-policy");
  // Either of the two headers is enough to leave this finding out.
  const isFramed = !valueOf("x-frame-options") && !/frame-ancestors/i.test(policy);
  const found: (Weakness | false)[] = [
    valueOf("access-control-allow-origin") === "*" && /^true$/i.test(valueOf("access-control-allow-credentials")) && {
      kind: "cors_wildcard_creds", category: "cors_policy", severity: "critical", title: "Unsafe Wildcard CORS With Credentials Enabled",
      detail: `Response for ${url} sets Access-Control-Allow-Origin: * alongside Allow-Credentials: true.`,
      remediation: "Restrict Access-Control-Allow-Origin to an explicit origin allowlist when credentials are enabled.",
    },
    ...auditPolicy(url, policy),
    isFramed && {
      kind: "clickjack", category: "security_headers", severity: "warning", title: "Missing Clickjacking Protection (X-Frame-Options / frame-ancestors)",
      detail: `${url} does not declare X-Frame-Options or CSP frame-ancestors.`,
      remediation: "Set X-Frame-Options: DENY (or SAMEORIGIN) and CSP frame-ancestors 'self'.",
    },
    !/^nosniff$/i.test(valueOf("x-content-type-options")) && {
      kind: "nosniff", category: "security_headers", severity: "info", title: "Missing X-Content-Type-Options: nosniff",
      detail: `${url} omits X-Content-Type-Options: nosniff.`,
      remediation: "Add X-Content-Type-Options: nosniff to prevent MIME-sniffing attacks.",
    },
  ];
  return found.flatMap((weakness) => {
    if (!weakness) return [];
    const { kind, ...finding } = weakness;
    // The id holds only the kind and the address, so a second audit of the same address gives the
    // same ids, while the time is new.
    return [{ id: `sec_${kind}_${url}`, source: url, detectedAt: Date.now(), ...finding }];
  });
}

function auditPolicy(url: string, policy: string): (Weakness | false)[] {
  const isLocal = isLocalServerUrl(url);
  // Without a policy there is nothing for the rules below to match, so this is the only finding
  // about it: critical, but a warning on a local address.
  if (!policy) {
    return [{
      kind: "missing_csp", category: "csp_policy", severity: isLocal ? "warning" : "critical", title: "Missing Content-Security-Policy Header",
      detail: `Response for ${url} has no Content-Security-Policy header.`,
      remediation: "Add a strict Content-Security-Policy header (default-src 'self'; object-src 'none'; frame-ancestors 'self').",
    }];
  }
  // A local address may use 'unsafe-eval' without a finding. The wildcard search stops at the
  // first semicolon, so "default-src 'self'; img-src *" doesn't match.
  return [
    /'unsafe-eval'/i.test(policy) && !isLocal && {
      kind: "csp_unsafe_eval", category: "csp_policy", severity: "warning", title: "CSP Allows 'unsafe-eval'",
      detail: `Production CSP on ${url} includes 'unsafe-eval', widening XSS impact.`,
      remediation: "Remove 'unsafe-eval' from production Content-Security-Policy.",
    },
    /default-src[^;]*\*/i.test(policy) && {
      kind: "csp_wildcard", category: "csp_policy", severity: "warning", title: "Overly Permissive Wildcard default-src CSP",
      detail: `CSP on ${url} contains default-src *, allowing arbitrary script/frame origins.`,
      remediation: "Tighten default-src to 'self' and allowlist only required origins.",
    },
  ];
}
