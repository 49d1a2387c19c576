import { useEffect, useRef, useState } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Banner } from "../../../kit/layout/Banner.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";

/** How something went that the owner has started on the map. */
export interface Notice {
  tone: "done" | "failed" | "waiting";
  text: string;
  /** What he can do about it: agree before it goes on, or take it back. */
  offer?: { label: string; run: () => Promise<Notice | null> };
}

export interface Notices {
  notice: Notice | null;
  isBusy: boolean;
  /** One thing at a time; without a notice, the last one stays. */
  run: (action: () => Promise<Notice | null>) => Promise<void>;
  dismiss: () => void;
}

export function useNotices(): Notices {
  const [notice, setNotice] = useState<Notice | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => void (isShown.current = false);
  }, []);

  async function run(action: () => Promise<Notice | null>) {
    setIsBusy(true);
    const next = await action().catch((error: unknown): Notice => ({ tone: "failed", text: reasonOf(error) }));
    if (next) setNotice(next);
    // A merge takes a while, and the owner may have turned to another company.
    if (next && !isShown.current) showToast(next.text, { tone: next.tone });
    setIsBusy(false);
  }

  return { notice, isBusy, run, dismiss: () => setNotice(null) };
}

export function NoticeBanner({ notice, isBusy, run, dismiss }: Notices) {
  if (!notice) return null;
  const { tone, text, offer } = notice;
  return (
    <Banner tone={tone} onDismiss={dismiss} action={offer && <Button size="small" isBusy={isBusy} onClick={() => void run(offer.run)}>{offer.label}</Button>}>
      {text}
    </Banner>
  );
}
