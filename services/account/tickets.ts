/*
 * Gives a signed-in account a random ticket that `accountOf` accepts for 60 seconds; both routes
 * share one handler.
 */
import { randomBytes } from "node:crypto";
import type { Route } from "../json-server.ts";
import { field, type Server } from "./server.ts";

const TICKET_SECONDS = 60;

/** Short-lived tickets by which a signed-in account enters the Drive and notes sites. */
export function ticketRoutes(server: Server): Record<string, Route> {
  const issue: Route = request => {
    const account = server.signedIn(request);
    // Called only for its refusal; the value is not kept with the ticket.
    field(request.body.may, "may");
    const ticket = randomBytes(24).toString("base64url");
    server.tickets.set(ticket, { account, until: Date.now() + TICKET_SECONDS * 1000 });
    return { veDayDu: ticket, hanGiay: TICKET_SECONDS };
  };
  return { "POST /v1/ve-drive": issue, "POST /v1/ve-fennik": issue };
}
