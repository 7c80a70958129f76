import { Component, type ReactNode } from "react";
import { Logger, toErrorMessage } from "../../../base/index.ts";
import { LoadErrorPanel } from "../../viewers/LoadErrorPanel.tsx";

/** A view that throws takes down its own page, not the window with all other tabs. */
export class NoteErrorBoundary extends Component<{ children: ReactNode }, { error?: Error }> {
  override state: { error?: Error } = {};

  static getDerivedStateFromError(thrown: unknown): { error: Error } {
    return { error: thrown instanceof Error ? thrown : new Error(toErrorMessage(thrown)) };
  }

  override componentDidCatch(err: unknown): void {
    Logger.error("a note's view failed", { err });
  }

  override render(): ReactNode {
    return this.state.error ? <LoadErrorPanel error={this.state.error} /> : this.props.children;
  }
}
