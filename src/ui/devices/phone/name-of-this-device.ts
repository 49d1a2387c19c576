const longestName = 80;

/** What the owner will call it until he renames it. The link to the studio may say what he calls it already. */
export function nameOfThisDevice(): string {
  const told = new URLSearchParams(location.search).get("d")?.trim();
  if (told) return told.slice(0, longestName);
  const { userAgent } = navigator;
  // Such as "(Linux; Android 14; Pixel 8)". Newer browsers say "K" for each of them.
  const [, model = ""] = /Android [\d.]+; ([^;)]+)\)/.exec(userAgent) ?? [];
  if (model.length > 1) return model.replace(/ Build\/.*/, "");
  if (/iPhone/.test(userAgent)) return "iPhone";
  if (/iPad/.test(userAgent)) return "iPad";
  return /Android/.test(userAgent) ? "Android phone" : "Another computer";
}
