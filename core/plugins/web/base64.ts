/** Turns base64 text into bytes slice by slice, so that a large export never needs one huge array. */
export function base64toBlob(base64: string, mimeType = '', sliceSize = 2048): Blob {
  const bytes = atob(base64);
  const slices: Uint8Array<ArrayBuffer>[] = [];
  for (let start = 0; start < bytes.length; start += sliceSize || 2048) {
    slices.push(Uint8Array.from(bytes.slice(start, start + (sliceSize || 2048)), (c) => c.charCodeAt(0)));
  }
  return new Blob(slices, { type: mimeType });
}

export async function blobToBase64(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  let text = '';
  for (let start = 0; start < bytes.length; start += 8192) {
    text += String.fromCharCode(...bytes.subarray(start, start + 8192));
  }
  return btoa(text);
}
