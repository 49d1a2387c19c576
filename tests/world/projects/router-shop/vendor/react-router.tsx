/*
 * Shows the page for the current address without loading the document anew. createBrowserRouter
 * turns lazy routes into elements, and RouterProvider finds the chain of elements for the path,
 * outermost first. The chain travels through a context: each Outlet draws the first element and
 * leaves the rest to the Outlet inside it.
 */
import { createContext, lazy, Suspense, useContext, useSyncExternalStore, type ComponentType, type MouseEvent, type ReactNode } from "react";

/** As much of a router as the shop needs: it runs where none is installed. */
export interface RouteObject {
  path?: string;
  index?: boolean;
  element?: ReactNode;
  lazy?: () => Promise<{ Component: ComponentType }>;
  children?: RouteObject[];
}

interface Match {
  elements: ReactNode[];
  params: Record<string, string>;
}

const moved = "shop-moved";
const Place = createContext<Match>({ elements: [], params: {} });

export function createBrowserRouter(routes: RouteObject[]): RouteObject[] {
  return routes.map((route) => {
    // Made once per route, outside rendering: a lazy component created in a render would be a new
    // type each time and lose its state.
    const Loaded = route.lazy && lazy(async () => ({ default: (await route.lazy?.())?.Component ?? (() => null) }));
    return {
      ...route,
      ...(Loaded && { element: <Loaded /> }),
      ...(route.children && { children: createBrowserRouter(route.children) }),
    };
  });
}

export function RouterProvider({ router }: { router: RouteObject[] }) {
  const path = useSyncExternalStore(follow, () => location.pathname);
  const match = findMatch(router, path.split("/").filter(Boolean));
  if (!match) return <h1>Not found</h1>;
  return (
    <Suspense fallback={<p>Loading…</p>}>
      <Place value={match}>
        <Outlet />
      </Place>
    </Suspense>
  );
}

export function Outlet() {
  const { elements, params } = useContext(Place);
  // For /products/assam the chain is Layout, then ProductDetail; the first Outlet draws Layout and
  // hands on the other.
  const [element, ...inner] = elements;
  return <Place value={{ elements: inner, params }}>{element}</Place>;
}

export function Link({ to, children }: { to: string; children: ReactNode }) {
  const go = (event: MouseEvent) => {
    event.preventDefault();
    history.pushState(null, "", to);
    // pushState fires no popstate, so this event tells RouterProvider that the path has changed.
    dispatchEvent(new Event(moved));
  };
  return <a href={to} onClick={go}>{children}</a>;
}

export function useParams(): Record<string, string | undefined> {
  return useContext(Place).params;
}

function follow(listener: () => void): () => void {
  const names = ["popstate", moved];
  names.forEach((name) => addEventListener(name, listener));
  return () => names.forEach((name) => removeEventListener(name, listener));
}

/**
 * The first route that fits wins, so the order of routes counts. Null makes the caller try its
 * next route.
 */
function findMatch(routes: RouteObject[], steps: string[]): Match | null {
  for (const route of routes) {
    const own = (route.path ?? "").split("/").filter(Boolean);
    // A step such as ":id" takes whatever stands there, but something must.
    if (!own.every((step, index) => step.startsWith(":") ? steps[index] : step === steps[index])) continue;
    const rest = steps.slice(own.length);
    // A route without children fits only if no steps are left, so /cart/x finds nothing. One with
    // children fits only through one of them.
    const inner = route.children ? findMatch(route.children, rest) : rest.length === 0 ? { elements: [], params: {} } : null;
    if (!inner) continue;
    const params = Object.fromEntries(own.flatMap((step, index) => (step.startsWith(":") ? [[step.slice(1), steps[index] ?? ""]] : [])));
    // A route without an element, such as products, adds nothing to the chain. An inner parameter
    // wins over an outer one of the same name.
    return { elements: route.element === undefined ? inner.elements : [route.element, ...inner.elements], params: { ...params, ...inner.params } };
  }
  return null;
}
