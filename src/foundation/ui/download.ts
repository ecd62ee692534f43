const addressLifeMs = 1000;

/** Offers a value as a JSON file, and returns the name of the file. */
export function downloadJson(value: unknown, fileName: string): string {
  const file = new Blob([JSON.stringify(value, null, 2)], { type: 'application/json' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = fileName;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), addressLifeMs);
  return fileName;
}
