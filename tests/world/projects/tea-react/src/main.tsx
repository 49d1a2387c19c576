/*
 * Chooses a page from the address once, when the document loads. The links are plain ones, so each
 * click loads the document again and no router is needed.
 */
import { createRoot } from "react-dom/client";
import { Cart, Contact, Home, Missing, Product, Teas } from "./pages";

const pages: Record<string, () => React.ReactNode> = { "/": Home, "/teas": Teas, "/cart": Cart, "/contact": Contact };

function App() {
  const { pathname } = location;
  // Exact addresses come first: /teas is the list, /teas/2 a Product, and /tees is Missing.
  const Page = pages[pathname] ?? (pathname.startsWith("/teas/") ? Product : Missing);
  return (
    <>
      <nav><a href="/">Home</a> <a href="/teas">Our teas</a> <a href="/cart">Cart</a> <a href="/contact">Contact</a></nav>
      <Page />
      <footer><a href="https://tea.example/">Our friends</a> <a href="mailto:ana@tea.example">Write to us</a></footer>
    </>
  );
}

const root = document.getElementById("root");
if (root) createRoot(root).render(<App />);
