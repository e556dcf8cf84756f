/** Files of the school with a text of their own, by path. "REVISION" is replaced by the site's current revision. */
export const FILE_TEXTS: Record<string, string> = {
  '/107/mod_page/content/index.html': `<p>Water passes through a membrane towards the saltier side.</p>
<p><img src="osmosis.png" alt="A beaker with a membrane"></p><p>Revision REVISION</p>`,

  '/202/mod_book/chapter/12/index.html': `<h3>Harbours</h3><p>A harbour needs deep water, and a wall against the sea.</p>
<p><img src="Liman%20%231.png" alt="A harbour"></p><p>Revision REVISION</p>`,
  '/202/mod_book/chapter/13/index.html': `<h3>Alexandria</h3><p>Its light was seen from far away.</p>
<p><img src="../12/Liman%20%231.png" alt="Its harbour"></p>`,
  '/202/mod_book/chapter/14/index.html': '<h3>Plans for a chapter</h3><p>Storms, and who paid for them.</p>',
  '/202/mod_book/chapter/15/index.html':
    '<h3>Ships &amp; sails</h3><p>Square sails need the wind from behind.</p>',

  '/208/mod_imscp/content/1/style.css': 'body { font-family: system-ui; } h1 { color: rgb(120, 60, 0); }',
  '/208/mod_imscp/content/1/routes/silk road #1.html': `<!doctype html><meta charset="utf-8"><title>The silk road</title>
<link rel="stylesheet" href="../style.css"><h1>The silk road</h1>
<p>Few people ever went all the way.</p><img src="../maps/silk.png" alt="A map">
<p><a href="amber.html">To the amber road</a></p><p>Revision REVISION</p>`,
  '/208/mod_imscp/content/1/routes/amber.html': `<!doctype html><meta charset="utf-8"><title>The amber road</title>
<link rel="stylesheet" href="../style.css"><h1>The amber road</h1><p>It leads to the north.</p>`,
  '/208/mod_imscp/content/1/ports.html': `<!doctype html><meta charset="utf-8"><title>Ports</title>
<link rel="stylesheet" href="style.css"><h1>Ports</h1><p>Every road ends at one.</p>`,

  '/211/mod_resource/content/1/tour.html': `<!doctype html><meta charset="utf-8"><title>Tour of a ship</title>
<link rel="stylesheet" href="look/style.css"><h1>Tour of a ship</h1>
<img src="pictures/ship%20%231.png" alt="The ship"><p id="crew"></p>
<p><a href="decks/lower%20deck.html">Go below</a></p><p>Revision REVISION</p><script src="look/tour.js"></script>`,
  '/211/mod_resource/content/1/look/style.css':
    'body { font-family: system-ui; background: rgb(240, 248, 255); }',
  '/211/mod_resource/content/1/look/tour.js':
    'document.getElementById("crew").textContent = "There are " + 3 * 4 + " sailors on board.";',
  '/211/mod_resource/content/1/decks/lower deck.html': `<!doctype html><meta charset="utf-8"><title>Lower deck</title>
<link rel="stylesheet" href="../look/style.css"><h1>Lower deck</h1><p>Mind your head.</p>
<p><a href="../tour.html">Back up</a></p>`,

  '/216/mod_page/content/index.html': `<p>The cook lights the fire before sunrise.</p>
<p><img src="galley.png" alt="The galley"></p>`,

  '/120/question/bgimage/plant.svg': `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="400">
<rect width="600" height="400" fill="#eaf4fb"/><rect y="300" width="600" height="100" fill="#b98b62"/>
<path d="M300 330V90" stroke="#3f7d3a" stroke-width="10"/><circle cx="300" cy="70" r="32" fill="#d8578b"/>
<path d="M300 230Q215 230 130 190Q200 130 300 230M300 260Q400 270 480 200Q380 170 300 260" fill="#5da053"/>
<path d="M300 325L240 380M300 325V390M300 325L350 380" stroke="#f1dfc3" stroke-width="5"/></svg>`,
};
