import { observable, runInAction } from "mobx";

/** The screens of a window. The route lives in memory only; nothing of it reaches the address bar. */
export type Route = "/" | "/login" | "/secureLogin" | "/view" | "/note" | "/app";

const route = observable.box<Route>("/");

/** Observable. */
export function currentRoute(): Route {
  return route.get();
}

export function pushRoute(next: Route): void {
  runInAction(() => route.set(next));
}
