/** Runs in the page of an inbox: looks for what a sender has written there, and opens his newest mail. */
export function readMailPage(domain: string, maxAgeMinutes: number) {
  const label = domain.split(".")[0] ?? domain;
  const rows = [...document.querySelectorAll<HTMLElement>("tr.zA, [role=row], [data-message-id]")].map((row, place) => {
    const text = row.innerText;
    // "It expires in 15 minutes" says nothing of its age.
    const ageMinutes = Number(/(?<!\d|\b(?:after|for|in|next|within)\s+)(\d+)\s*min/i.exec(text)?.[1] ?? 1);
    // A list shows only the name "Jobber", and has his address at getjobber.com behind it.
    const isBySender = text.toLowerCase().includes(label) || row.innerHTML.toLowerCase().includes(domain);
    return { row, text, ageMinutes, isMeant: place < 15 && isBySender && ageMinutes <= maxAgeMinutes };
  });
  // The codes of others stand in the same list.
  const text = rows.reduce((rest, other) => (other.isMeant || !other.text.trim() ? rest : rest.replace(other.text.trim(), () => " ")), document.body.innerText);
  const links = [...document.querySelectorAll<HTMLAnchorElement>("a[href]")].filter(({ href, innerText }) =>
    href.toLowerCase().includes(domain) && /verify|confirm|activate|token|auth|magic|code/i.test(`${href} ${innerText}`));
  // Others have the sender's name in their address, too, and may stand before his own.
  const link = (links.find(({ hostname }) => hostname === domain || hostname.endsWith(`.${domain}`)) ?? links[0])?.href ?? null;
  const isOfSender = text.toLowerCase().includes(domain) || links.length > 0;
  const named = /\b(?:verification|confirmation|security|login|one-time|otp|code)\b\D{1,35}(\d{6})\b/i.exec(text)?.[1];
  const code = isOfSender ? (named ?? /\b\d{6}\b/.exec(text)?.[0] ?? null) : null;

  const found = rows.find(({ isMeant }) => isMeant);
  if (!found) return { found: link !== null || code !== null, clicked: false, ageMinutes: 1, code, link };
  found.row.click();
  return { found: true, clicked: true, preview: found.text.slice(0, 160), ageMinutes: found.ageMinutes, code, link };
}
