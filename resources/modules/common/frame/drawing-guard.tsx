import { Component, type ReactNode } from "react";
import { Empty } from "../../../../ui/index.ts";
import { failed } from "../notices.ts";
import { texts } from "../texts.ts";

/** Keeps the frame, and with it the way to save, when a document cannot be drawn. */
export class DrawingGuard extends Component<{ children: ReactNode }, { error?: unknown }> {
  override state: { error?: unknown } = {};

  static getDerivedStateFromError(error: unknown) {
    return { error };
  }

  override render() {
    const { error } = this.state;
    if (error === undefined) return this.props.children;
    return <Empty icon="warning">{failed(texts.notDrawn, error)}</Empty>;
  }
}
