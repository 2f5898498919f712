/** Of what the film is made from. Without it there is no film. */
export async function loadJson<Data>(address: string): Promise<Data> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address.split("/").at(-1)}: ${response.status}`);
  return response.json();
}
