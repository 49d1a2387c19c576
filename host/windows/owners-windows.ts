import type { OtherBrowserOperations } from "#common/operations/other-browser-operations.ts";
import type { PageWindow } from "../operations/operation-family.ts";

type WindowDescription = Parameters<OtherBrowserOperations["windowDescribe"]>[0];

/** The open windows of all the owner's browsers, as they describe themselves. */
export class OwnersWindows {
  readonly #descriptions = new Map<PageWindow, WindowDescription>();
  #main: PageWindow | undefined;

  isBrowserOpen(browserId: string): boolean {
    return [...this.#descriptions.values()].some((window) => window.browserId === browserId);
  }

  /** The folders of the projects that the windows work for. */
  projectFolders(): string[] {
    return [...this.#descriptions.values()].flatMap(({ projectPath }) => projectPath || []);
  }

  /** The folders of those whose windows have a chat at work; "" where that has no project. */
  projectsAtWork(): string[] {
    return [...this.#descriptions.values()].filter(({ chatsAtWork }) => chatsAtWork.length > 0).map(({ projectPath = "" }) => projectPath);
  }

  readonly family = (window: PageWindow): Omit<OtherBrowserOperations, "windowInvite"> => {
    window.sendEvent("onWindowUnknown", null);
    window.onClosed(() => {
      if (!this.#descriptions.delete(window)) return;
      this.#tellChatsAtWork();
      this.#chooseMain();
    });
    return {
      windowDescribe: async (description) => {
        this.#descriptions.set(window, description);
        this.#tellChatsAtWork();
        // One that the host has lost from sight may still take itself for it.
        if (!this.#chooseMain() && description.mainSince !== undefined) window.sendEvent("onMainWindowChosen", window === this.#main);
      },
      windowBroadcast: async ({ browserId, ...broadcast }) => {
        for (const [other] of this.#outside(browserId)) other.sendEvent("onBroadcastElsewhere", broadcast);
      },
    };
  };

  /** Every window, or those of the other browsers than `from`. */
  tell(broadcast: { channel: string; message: unknown }, from?: PageWindow): void {
    const sender = from && this.#descriptions.get(from)?.browserId;
    for (const [window, { browserId }] of this.#descriptions) {
      if (window !== from && browserId !== sender) window.sendEvent("onBroadcastElsewhere", broadcast);
    }
  }

  /** Each piece of work is done once: whoever has been at it longest goes on, also with a host that has started anew. True when it is another now. */
  #chooseMain(): boolean {
    const candidates = [...this.#descriptions].filter(([, { mainSince }]) => mainSince !== undefined);
    const now = Date.now();
    const rankOf = ([window, { mainSince }]: [PageWindow, WindowDescription]) => mainSince ?? now + Number(window !== this.#main);
    const chosen = candidates.toSorted((one, other) => rankOf(one) - rankOf(other))[0]?.[0];
    if (chosen === this.#main) return false;
    const before = this.#main;
    this.#main = chosen;
    if (before && this.#descriptions.has(before)) before.sendEvent("onMainWindowChosen", false);
    chosen?.sendEvent("onMainWindowChosen", true);
    return true;
  }

  #tellChatsAtWork(): void {
    for (const [window, { browserId }] of this.#descriptions) {
      const chatsAtWork = this.#outside(browserId).flatMap(([, other]) => other.chatsAtWork);
      window.sendEvent("onChatsAtWorkElsewhere", chatsAtWork);
    }
  }

  #outside(browserId: string): [PageWindow, WindowDescription][] {
    return [...this.#descriptions].filter(([, other]) => other.browserId !== browserId);
  }
}
