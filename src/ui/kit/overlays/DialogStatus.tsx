/** What became of the owner's last click, in whole. It stays in sight, however far down that was. */
export function DialogStatus({ children }: { children: string }) {
  return <output className="sticky top-0 z-2 bg-raised py-1 text-soft wrap-anywhere">{children}</output>;
}
