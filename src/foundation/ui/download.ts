const addressLifeMs = 10_000;

/** Starts the download of a file, and returns its name. */
export function downloadFile(file: Blob, fileName: string): string {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = fileName;
  link.click();
  // Some browsers only read the file after the person has chosen where to save it.
  setTimeout(() => URL.revokeObjectURL(link.href), addressLifeMs);
  return fileName;
}

/** Downloads a value as a JSON file, and returns the name of the file. */
export function downloadJson(value: unknown, fileName: string): string {
  return downloadFile(new Blob([JSON.stringify(value, null, 2)], { type: 'application/json' }), fileName);
}
