export interface CoworkServerOptions {
  /** 127.0.0.1 when absent. */
  readonly host?: string;
  /** A free one when absent. */
  readonly port?: number;
  /** Opens every room; a random one when absent. */
  readonly token?: string;
  /** The folder of the rooms' logs. Without it nothing is stored, and there are no branches. */
  readonly khoLog?: string;
  /** After this many steps the host is asked for its document, to store it. 200 when absent. */
  readonly snapshotMoiN?: number;
  /** How long the assistant's threads of somebody who has left are kept. 30 seconds when absent. */
  readonly hanRoiMs?: number;
  readonly onMerge?: (room: string, branch: string, forkedAt: number) => void;
  /** Where each merge is posted. */
  readonly graphitiMergeUrl?: string;
}
