import type { ReactNode } from "react";

export default function Layout({ children, basket }: { children: ReactNode; basket: ReactNode }) {
  return (
    <html lang="en">
      <body>
        {children}
        {basket}
      </body>
    </html>
  );
}
