/**
 * Draws a button whose click handler is optional; without one, a click does nothing.
 */
export function Button({ label, onClick }: { label: string; onClick?: () => void }) {
  return (
    <button className="button" type="button" onClick={onClick}>
      {label}
    </button>
  );
}
