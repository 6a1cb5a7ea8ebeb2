import { version } from "../package.json";

/** The version of the application this page was built with. */
export const appVersion: string = version;
