interface KeyIssuer {
  /** How its published keys begin. */
  prefix: RegExp;
  site: string;
}

const issuers: readonly KeyIssuer[] = [
  { prefix: /^AIza/, site: "google.com" },
  // Before those of Stripe, which begin alike.
  { prefix: /^sk_[\da-f]{32}/, site: "elevenlabs.io" },
  { prefix: /^(?:[spr]k|whsec)_/, site: "stripe.com" },
  { prefix: /^(?:cfut_|0x4AAAA)/, site: "cloudflare.com" },
  { prefix: /^MLY\|/, site: "mapillary.com" },
  { prefix: /^(?:ghp|github_pat)_/, site: "github.com" },
  { prefix: /^sbp_/, site: "supabase.com" },
  { prefix: /^re_/, site: "resend.com" },
  { prefix: /^SG\./, site: "sendgrid.com" },
];

/** Who gave out the key that a text begins like. Letter by letter: "Aizawa" and "Re_" begin no key. */
export function findKeyIssuer(text: string): KeyIssuer | undefined {
  return issuers.find(({ prefix }) => prefix.test(text));
}
