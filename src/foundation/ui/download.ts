const addressLifeMs = 10_000;

/** Offers a file to the person, and returns its name. */
export function downloadFile(file: Blob, fileName: string): string {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = fileName;
  link.click();
  // Some browsers fetch it only after they have asked where it is to go.
  setTimeout(() => URL.revokeObjectURL(link.href), addressLifeMs);
  return fileName;
}

/** Offers a value as a JSON file, and returns the name of the file. */
export function downloadJson(value: unknown, fileName: string): string {
  return downloadFile(new Blob([JSON.stringify(value, null, 2)], { type: 'application/json' }), fileName);
}
