/*
 * Joins two ends by a queue in place of a socket, so that a test can look at frames under way
 * before they are handed over. Order, slicing, the limit on slices and waiting for the connection
 * are tested this way.
 */
import { expect, test } from "vitest";
import { Wire, type WireMessage } from "./wire";

const MB = 1024 * 1024;

/** Two ends whose frames lie on the way until `carryOne` hands the oldest over. */
function connectTwoEnds() {
  const arrived: WireMessage[] = [];
  const onTheWay: { to: Wire; frame: string | Uint8Array }[] = [];
  const here = new Wire(() => {});
  const there = new Wire((message) => arrived.push(message));
  here.open((frame) => onTheWay.push({ to: there, frame }));
  there.open((frame) => onTheWay.push({ to: here, frame }));
  return {
    here,
    arrived,
    slicesOnTheWay: () => onTheWay.filter(({ frame }) => typeof frame !== "string").length,
    carryAll() {
      // Handing a frame over may queue others, such as the word that a slice was received, so the
      // queue is read anew until it is empty.
      for (let next = onTheWay.shift(); next; next = onTheWay.shift()) next.to.receive(next.frame);
    },
  };
}

function event(name: string, ...payload: unknown[]): WireMessage {
  return { kind: "event", name, payload };
}

test("hands messages over in order, with byte arrays of every size whole", () => {
  // The sizes cover several slices with a rest, none, part of one, exactly one and exactly two. As
  // 251 doesn't divide a slice's length, slices in the wrong order would show.
  const sent = [6 * MB + 5, 0, 7, MB, 2 * MB].map((length) =>
    Uint8Array.from({ length }, (_, i) => i % 251),
  );
  const { here, arrived, carryAll } = connectTwoEnds();
  here.send(event("many", ...sent));
  here.send(event("none", { after: Number.NaN }));
  here.send(event("one", sent[2]));
  carryAll();

  const [many, ...others] = arrived;
  expect(others).toStrictEqual([event("none", { after: Number.NaN }), event("one", sent[2])]);
  const received = many?.kind === "event" ? (many.payload as Uint8Array[]) : [];
  expect(received.map((bytes) => bytes.length)).toEqual(sent.map((bytes) => bytes.length));
  expect(received.every((bytes, i) => bytes.every((byte, at) => byte === sent[i]?.[at]))).toBe(
    true,
  );
});

test("sends at most four slices ahead, and nothing overtakes them", () => {
  const { here, arrived, slicesOnTheWay, carryAll } = connectTwoEnds();
  here.send(event("recording", new Uint8Array(9 * MB)));
  here.send(event("note"));
  // The array makes nine slices; the other five wait, and the note's text behind them.
  expect(slicesOnTheWay()).toBe(4);
  carryAll();
  expect(arrived.map((message) => message.kind === "event" && message.name)).toEqual([
    "recording",
    "note",
  ]);
});

test("keeps what is sent before the connection stands", () => {
  const frames: unknown[] = [];
  const wire = new Wire(() => {});
  wire.send(event("early"));
  wire.open((frame) => frames.push(frame));
  expect(frames.length).toBe(1);
});
