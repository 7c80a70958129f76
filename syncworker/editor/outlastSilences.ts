/**
 * Of a download. After this its rest comes by another connection: a browser has only six for a server, and would keep a
 * lost one for minutes.
 */
const SILENCE_MS = 60_000;
/** One after the other, without a byte between them. */
const MOST_SILENCES = 5;

/**
 * The bytes of a file's download, which goes on where it was when its connection falls silent.
 *
 * @param connection Ends the request that `body` answers.
 * @param askForRest Asks for the file from a byte on.
 */
export function outlastSilences(
  body: ReadableStream<Uint8Array>,
  connection: AbortController,
  askForRest: (start: number, connection: AbortController) => Promise<Response>,
): ReadableStream<Uint8Array> {
  let reader: ReadableStreamDefaultReader<Uint8Array> | undefined = body.getReader();
  let received = 0;
  let silences = 0;

  const openRest = async () => {
    const rest = await askForRest(received, connection);
    if (rest.status !== 206 || !rest.body) throw new Error(`${rest.status} in place of the rest of a file`);
    return rest.body.getReader();
  };

  const pull = async (controller: ReadableStreamDefaultController<Uint8Array>): Promise<void> => {
    const timer = setTimeout(() => connection.abort(), SILENCE_MS);
    try {
      reader ??= await openRest();
      const { done, value } = await reader.read();
      if (done) return controller.close();
      received += value.length;
      silences = 0;
      return controller.enqueue(value);
    } catch (err) {
      const isSilent = connection.signal.aborted;
      // Nobody reads what may still come.
      connection.abort();
      if (!isSilent || ++silences > MOST_SILENCES) throw err;
    } finally {
      clearTimeout(timer);
    }
    connection = new AbortController();
    reader = undefined;
    return pull(controller);
  };

  return new ReadableStream({ pull, cancel: (reason) => reader?.cancel(reason) });
}
