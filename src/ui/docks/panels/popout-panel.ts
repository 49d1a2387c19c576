/** How a panel stands in a window of its own; in the dock, nothing of it is given. */
export interface PopoutPanelProps {
  isPopout?: boolean;
  /** Small, with the most important figures only. */
  isMiniHud?: boolean;
  alwaysOnTop?: boolean;
  onToggleAlwaysOnTop?: () => void;
  onToggleMiniHud?: () => void;
}
