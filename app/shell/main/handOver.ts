import { connect } from "node:net";
import { workerData } from "node:worker_threads";

/** Runs as a worker thread of a second instance. Sends a text to the first one and reports 1 for sent, 2 for failed. */
const { place, text, outcome } = workerData as { place: string; text: string; outcome: Int32Array };

function tell(result: 1 | 2): void {
  Atomics.store(outcome, 0, result);
  Atomics.notify(outcome, 0);
}

const socket = connect(place);
socket.on("error", () => tell(2));
socket.on("connect", () => socket.end(text, () => tell(1)));
