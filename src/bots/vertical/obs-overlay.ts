import { escapeHtml } from "#common/text/escape-html.ts";

/** What the overlay is to show. */
export interface OverlayCue {
  /** "tier" lets graphics fall for a buyer, "card_pull" names a card; the others are effects of a stream's cues. */
  type: string;
  tier?: number | undefined;
  buyer?: string | undefined;
  amount?: number | undefined;
  name?: string | undefined;
  price?: string | undefined;
}

/** A page that lies over a live stream, for a browser source of OBS of 1920 × 1080. It is transparent until something happens. The note is for its owner alone. */
export function buildObsLiveOverlayHtml(note = ""): string {
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>Stream overlay</title>
<style>
  html, body { margin: 0; width: 1920px; height: 1080px; overflow: hidden; background: transparent; font-family: system-ui, sans-serif; color: #fff; }
  #banner { position: absolute; left: 50%; bottom: 90px; transform: translate(-50%, 260px); padding: 26px 54px; border-radius: 24px; background: rgb(9 9 11 / 0.86); border: 3px solid #fde68a; font-size: 54px; font-weight: 700; text-align: center; transition: transform 0.5s cubic-bezier(0.22, 1, 0.36, 1); }
  #banner.shown { transform: translate(-50%, 0); }
  #banner small { display: block; font-size: 34px; font-weight: 500; color: #fde68a; }
  .piece { position: absolute; top: -90px; animation: fall linear forwards; }
  @keyframes fall { to { transform: translateY(1260px) rotate(540deg); } }
  #note { margin: 0; padding: 60px; font-size: 40px; line-height: 1.5; color: #a1a1aa; overflow-wrap: anywhere; white-space: pre-line; }
</style>
</head>
<body>
${note && `<p id="note">${escapeHtml(note)}</p>`}
<div id="banner" role="status"></div>
<script>
(${overlay})();
</script>
</body>
</html>`;
}

/** Runs in the page. The studio around it reaches it by message; OBS, where it is a page of its own, by event. */
function overlay(): void {
  const banner = document.getElementById("banner") as HTMLElement;
  const tiers = [["⭐", 14], ["💎", 26], ["⚡", 44], ["🐋", 70]] as const;
  const texts: Record<string, string> = {
    pack_rip_mode: "Pack opening", instant_replay_banner: "Instant replay", brb_banner: "Be right back", tier_3_heavy_hitter: "SOLD!",
  };
  let timer = 0;

  function show(title: string, note = ""): void {
    banner.textContent = title;
    if (note) banner.append(Object.assign(document.createElement("small"), { textContent: note }));
    banner.classList.add("shown");
    clearTimeout(timer);
    timer = window.setTimeout(() => banner.classList.remove("shown"), 6000);
  }

  function rain(tier: number): void {
    const [sign, count] = tiers[Math.min(tiers.length, Math.max(1, tier)) - 1] ?? tiers[0];
    for (let index = 0; index < count; index += 1) {
      const piece = Object.assign(document.createElement("span"), { className: "piece", textContent: sign });
      piece.style.left = `${Math.random() * 1860}px`;
      piece.style.fontSize = `${36 + Math.random() * 48}px`;
      piece.style.animationDuration = `${2.4 + Math.random() * 2.2}s`;
      piece.style.animationDelay = `${Math.random() * 0.9}s`;
      piece.addEventListener("animationend", () => piece.remove());
      document.body.append(piece);
    }
  }

  function take({ type = "", tier, buyer = "", amount, name = "", price = "" }: Partial<OverlayCue>): void {
    if (type === "clear_card") banner.classList.remove("shown");
    else if (type === "card_pull") show(name, /^[\d.,\s]+$/.test(price) ? `$${price.trim()}` : price);
    else if (type === "tier" && tier) {
      rain(tier);
      show(buyer, amount === undefined ? "" : `$${amount}`);
    } else if (texts[type]) {
      show(texts[type]);
      if (type === "tier_3_heavy_hitter") rain(3);
    }
  }

  // The studio is dark: with another scheme, the browser would lay white under the page.
  if (parent !== window) document.documentElement.style.colorScheme = "dark";
  // In the dock there is less room than in a stream.
  const fit = () => (document.documentElement.style.zoom = String(Math.min(1, innerWidth / 1920)));
  addEventListener("resize", fit);
  fit();
  addEventListener("message", ({ source, data }) => {
    if (source === parent && source !== window) take(data as OverlayCue);
  });
  addEventListener("daravor_obs_overlay", (event) => take((event as CustomEvent<OverlayCue>).detail));
}
