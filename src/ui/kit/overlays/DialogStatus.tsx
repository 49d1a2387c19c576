import { StatusLine } from "../layout/StatusLine.tsx";

/** What became of the owner's last click. It stays in sight, however far down that was. */
export function DialogStatus({ children }: { children: string }) {
  return (
    <div className="sticky top-0 z-2 bg-raised py-1">
      <StatusLine>{children}</StatusLine>
    </div>
  );
}
