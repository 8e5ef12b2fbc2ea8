import type { ChildProcess } from "node:child_process";

/**
 * Returns a function that sends a request {`name`, `payload`} to the child process and waits for the answer. The child
 * answers in the same form with the same name. If calls with the same name overlap, all of them get the first answer.
 */
export function childProcessMessagePromiseFactory(child: ChildProcess) {
  return async <Answer = unknown>(name: string, payload?: unknown): Promise<Answer> => {
    const { promise, resolve, reject } = Promise.withResolvers<Answer>();
    const handleMessage = (message: unknown) => {
      const answer = Object(message) as { name?: string; payload: Answer };
      if (answer.name === name) resolve(answer.payload);
    };
    const handleClose = () => reject(new Error(`The process ended before it answered "${name}".`));
    child.on("message", handleMessage);
    child.on("close", handleClose);
    child.send({ name, payload }, (error) => {
      if (error) reject(error);
    });
    return await promise.finally(() => {
      child.off("message", handleMessage);
      child.off("close", handleClose);
    });
  };
}
