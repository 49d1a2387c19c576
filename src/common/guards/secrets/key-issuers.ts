interface KeyIssuer {
  /** How its published keys begin. */
  prefix: string;
  site: string;
}

const issuers: readonly KeyIssuer[] = [
  { prefix: "AIza", site: "google.com" },
  { prefix: "sk_", site: "stripe.com" },
  { prefix: "pk_", site: "stripe.com" },
  { prefix: "rk_", site: "stripe.com" },
  { prefix: "whsec_", site: "stripe.com" },
  { prefix: "cfut_", site: "cloudflare.com" },
  { prefix: "0x4AAAA", site: "cloudflare.com" },
  { prefix: "MLY|", site: "mapillary.com" },
  { prefix: "ghp_", site: "github.com" },
  { prefix: "github_pat_", site: "github.com" },
  { prefix: "sbp_", site: "supabase.com" },
  { prefix: "re_", site: "resend.com" },
  { prefix: "SG.", site: "sendgrid.com" },
];

/** Who gave out the key that a text begins like. Letter by letter: "Aizawa" and "Re_" begin no key. */
export function findKeyIssuer(text: string): KeyIssuer | undefined {
  return issuers.find(({ prefix }) => text.startsWith(prefix));
}
