/** A PDF of one page with one line on it. */
export function makePdf(line: string): Buffer {
  // The page's font has no other characters.
  const text = line.replace(/[^\x20-\x7e]/g, '?').replace(/[\\()]/g, '\\$&');
  const page = `BT /F1 18 Tf 60 760 Td (${text}) Tj ET`;
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${page.length} >>\nstream\n${page}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ];

  let file = '%PDF-1.4\n';
  const positions = objects.map((object, i) => {
    const position = file.length;
    file += `${i + 1} 0 obj\n${object}\nendobj\n`;

    return `${String(position).padStart(10, '0')} 00000 n \n`;
  });
  const count = objects.length + 1;

  return Buffer.from(
    `${file}xref\n0 ${count}\n0000000000 65535 f \n${positions.join('')}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`,
  );
}
