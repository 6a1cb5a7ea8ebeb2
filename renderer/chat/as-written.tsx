import { Component, type ReactNode } from "react";

interface Props {
  readonly text: string;
  readonly children: ReactNode;
}

/**
 * Shows the text of an answer as it was written when drawing the answer fails, as over thousands of quotes in each
 * other: without it the whole page would go blank.
 */
export class AsWritten extends Component<Props, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <div className="message message-answer">
        <p className="answer-plain">{this.props.text}</p>
      </div>
    );
  }
}
