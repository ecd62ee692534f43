import type { Person } from './person.ts';

/**
 * Until the page is loaded again, it gets this file when it asks for one, or without a file what it has saved last.
 * Otherwise, both would open windows of the browser.
 */
export async function handFiles(
  person: Person,
  given?: { name: string; type: string; base64: string },
): Promise<void> {
  await person.run((given) => {
    let file =
      given &&
      new File([Uint8Array.from(atob(given.base64), (letter) => letter.charCodeAt(0))], given.name, given);
    const { createObjectURL } = URL;
    let content: Blob;
    URL.createObjectURL = (blob: Blob) => {
      content = blob;
      return createObjectURL(blob);
    };
    HTMLAnchorElement.prototype.click = function () {
      file = new File([content], this.download);
    };
    HTMLInputElement.prototype.click = function () {
      const files = new DataTransfer();
      if (file) files.items.add(file);
      this.files = files.files;
      this.dispatchEvent(new Event('change'));
    };
  }, given);
}
