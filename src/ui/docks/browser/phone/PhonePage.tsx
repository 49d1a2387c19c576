import { useEffect, useEffectEvent, useRef } from "react";
import { searchHomeAddress } from "#common/net/web-search.ts";
import type { PhoneBridge } from "#platform/phone/phone-bridge.ts";
import { isOverlayOpen } from "../../../kit/overlays/overlay-layer.ts";

/** Sheets slide and panes are dragged without telling anybody. */
const placingMs = 220;
const smallestSide = 20;

interface PhonePageProps {
  phone: PhoneBridge;
  url: string;
  isShown: boolean;
  onNavigate: (url: string, title: string | undefined) => void;
}

/** In the phone app, the phone's own browser lies over this place, above everything that the page draws. */
export function PhonePage({ phone, url, isShown, onNavigate }: PhonePageProps) {
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const put = () => placeBrowser(phone, isShown && !isOverlayOpen() ? place.current : null, url);
    put();
    const timer = setInterval(put, placingMs);
    addEventListener("resize", put);
    return () => {
      clearInterval(timer);
      removeEventListener("resize", put);
    };
  }, [phone, url, isShown]);
  useEffect(() => () => placeBrowser(phone, null, ""), [phone]);

  const follow = useEffectEvent((event: Event) => {
    const page = (event as CustomEvent<{ url?: unknown; title?: unknown } | null>).detail;
    if (typeof page?.url === "string" && page.url) onNavigate(page.url, typeof page.title === "string" ? page.title : undefined);
  });
  useEffect(() => {
    addEventListener("vyra-android-browser-nav", follow);
    return () => removeEventListener("vyra-android-browser-nav", follow);
  }, []);

  return <div ref={place} className="absolute inset-0" />;
}

/** Without a place, or with one too small to see, it is hidden. */
function placeBrowser(phone: PhoneBridge, place: HTMLElement | null, url: string): void {
  const { left, top, width, height } = place?.getBoundingClientRect() ?? { left: 0, top: 0, width: 0, height: 0 };
  try {
    if (width < smallestSide || height < smallestSide) phone.syncDockedBrowser?.(false, 0, 0, 0, 0, innerWidth, innerHeight, "");
    else phone.syncDockedBrowser?.(true, left, top, width, height, innerWidth, innerHeight, url || searchHomeAddress);
  } catch {
    // The next pass tries again.
  }
}
