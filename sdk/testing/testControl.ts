/** Calls one of the test controls of the local server and gives its result. */
export async function testControl<Result = unknown>(serverUrl: string, name: string, body: object): Promise<Result> {
  const response = await fetch(`${serverUrl}/test/${name}`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(body),
  });
  const answer = (await response.json()) as { returnCode: number; returnMessage: string; result: Result };
  if (answer.returnCode !== 200) throw new Error(`test control ${name}: ${answer.returnMessage}`);
  return answer.result;
}
