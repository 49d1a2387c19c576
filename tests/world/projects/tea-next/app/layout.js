/*
 * Puts the same navigation above each page. The about page isn't in it; the home page links there.
 */
import Link from "next/link";

export const metadata = { title: "Tea for you" };

export default function Layout({ children }) {
  return (
    <html lang="en">
      <body>
        <nav><Link href="/">Home</Link> <Link href="/teas">Our teas</Link> <Link href="/cart">Cart</Link> <Link href="/contact">Contact</Link></nav>
        {children}
      </body>
    </html>
  );
}
