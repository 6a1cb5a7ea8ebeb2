/*
 * Keeps meeting rooms in memory and lets signed-in people open, join and close them. Opening
 * stores a room under a random code. Joining and closing find it through `roomOf`, which refuses
 * unknown codes.
 */
import { randomBytes } from "node:crypto";
import { Refusal, type Route } from "../json-server.ts";
import { type Server, text } from "./server.ts";

interface Room {
  ma: string;
  ten: string;
  chu: string;
  nguoi: { user: string; ten: string }[];
}

/** Meeting rooms, which last until their owner closes them or the server ends. */
export function meetingRoutes(server: Server): Record<string, Route> {
  const rooms = new Map<string, Room>();

  const roomOf = (code: unknown): Room => {
    // Codes are made as lowercase hex, so typed capitals and surrounding spaces still match.
    const room = rooms.get(text(code).trim().toLowerCase());
    if (!room) throw new Refusal(404, "khong_co_phong", "Không có phòng họp này.");
    return room;
  };

  return {
    "POST /v1/parlo/phong": request => {
      const { user, displayName } = server.signedIn(request);
      const room: Room = {
        ma: randomBytes(4).toString("hex"),
        ten: text(request.body.ten).trim() || displayName,
        chu: user,
        nguoi: [{ user, ten: displayName }],
      };
      rooms.set(room.ma, room);
      return { phong: room, toi: user };
    },

    "POST /v1/parlo/phong/vao": request => {
      const { user, displayName } = server.signedIn(request);
      const room = roomOf(request.body.ma);
      // Keeps one entry per user: joining again, or joining one's own room, just returns the room.
      if (!room.nguoi.some(person => person.user === user)) {
        room.nguoi.push({ user, ten: displayName });
      }
      return { phong: room, toi: user };
    },

    "POST /v1/parlo/phong/dong": request => {
      const { user } = server.signedIn(request);
      const room = roomOf(request.body.ma);
      // An unknown code has already been refused with 404 here, before ownership is looked at.
      if (room.chu !== user) {
        throw new Refusal(403, "khong_phai_chu", "Chỉ người mở phòng mới đóng được phòng.");
      }
      rooms.delete(room.ma);
    },
  };
}
