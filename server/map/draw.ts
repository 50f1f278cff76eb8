/*
 * Turns a rectangle of the invented world map into an SVG string, either for a tile or for the
 * surroundings of a position. Street grid coordinates become world pixels at `BLOCK_ZOOM`, and
 * these become px of the drawing. The drawing methods append elements to one shared list, so the
 * order of their calls is the order of painting, and later elements cover earlier ones. The zoom
 * level decides which methods add anything. Random choices are seeded with grid coordinates, so a
 * block looks the same in whichever drawing it appears.
 */
import type { Rectangle } from './coastline'
import type { Point, Position, StreetKind } from './grid'
import { CITIES } from './cities'
import { calculateRingArea, landOutlinesWithin } from './coastline'
import { BLOCK_ZOOM, isParkBlock, mapPixelToStreetGrid, metresBetween, positionToMapPixel, seededRandomNumber, STREET_SPACING, streetGridToMapPixel, streetName, TILE_PX } from './grid'
import { placesOfBlock } from './places'

const COLOURS = {
  land: '#f4f3f0',
  sea: '#b9dcf3',
  park: '#cdebc4',
  lawn: '#e0f1d9',
  house: '#eae8e3',
  lane: '#ffffff',
  road: '#ffffff',
  avenue: '#fff3cf',
  motorway: '#ffdf9e',
  edge: '#dedad1',
  wideEdge: '#eecb84',
  text: '#5c6068',
  streetText: '#8b8474',
  cityText: '#2f333b',
}

/**
 * When and how wide each kind of street is drawn: its first zoom level (`from`), its width there in px, and the factor
 * by which each further level widens it
 */
const STREETS: { rank: StreetKind, from: number, width: number, growth: number }[] = [
  { rank: 'lane', from: 14, width: 1.2, growth: 1.8 },
  { rank: 'road', from: 12, width: 1, growth: 1.62 },
  { rank: 'avenue', from: 11, width: 1, growth: 1.6 },
  { rank: 'motorway', from: 9, width: 0.8, growth: 1.5 },
]

const MAX_LABEL_PX = 130
const CHARACTER_SPACING_PX = 16
/**
 * The number of levels reached here is the index into `CITY_COUNTS`, which therefore needs one
 * entry more. Zoom 5 has reached 3 and 5, so index 2 shows 12 cities; zoom 2 has reached none and
 * shows 0.
 */
const CITY_ZOOMS = [3, 5, 6, 7]
const CITY_COUNTS = [0, 4, 12, 20, CITIES.length]

/**
 * Replaces a sign by its numeric character reference, `&` by `&#38;` for instance. Quotes stay as
 * they are, so the result is meant for text between tags, not for attribute values.
 */
const escape = (text: string) => text.replace(/[&<>]/g, sign => `&#${sign.charCodeAt(0)};`)

/** Draws a part of the map as SVG. Everything is computed from coordinates, so neighbouring tiles fit together. */
class MapDrawing {
  /**
   * Px of the drawing per world pixel: 1 at zoom 17, 0.25 at zoom 15, 2 at zoom 18. Dividing a
   * length in px by it gives world pixels, and dividing by `TILE_PX` as well gives blocks.
   */
  private readonly pxPerPoint: number
  private readonly parts: string[] = []
  /** The columns and rows of the street grid that may be visible */
  private readonly grid: Rectangle

  /**
   * `frame` holds left, top, right and bottom in world pixels at `BLOCK_ZOOM`, whatever the zoom
   * level of the drawing is.
   */
  constructor(private readonly frame: Rectangle, private readonly zoom: number) {
    this.pxPerPoint = 2 ** (zoom - BLOCK_ZOOM)
    const [left, top, right, bottom] = frame
    const corners = [[left, top], [right, top], [left, bottom], [right, bottom]].map(([x, y]) => mapPixelToStreetGrid([x, y]))
    const [columns, rows] = [corners.map(([column]) => column), corners.map(([, row]) => row)]
    // The streets are bent, so between the corners of the drawing more columns and rows can be visible than at the
    // corners.
    const slack = 0.3 + 0.1 * (Math.max(...columns) - Math.min(...columns))
    // The slack is added on each side: a drawing whose corners span 10 columns gets 1.3 more
    // columns and rows in each direction.
    this.grid = [Math.min(...columns) - slack, Math.min(...rows) - slack, Math.max(...columns) + slack, Math.max(...rows) + slack]
  }

  private px([x, y]: Point): Point {
    return [(x - this.frame[0]) * this.pxPerPoint, (y - this.frame[1]) * this.pxPerPoint]
  }

  private at(column: number, row: number): Point {
    return this.px(streetGridToMapPixel(column, row))
  }

  /**
   * The unary plus drops a trailing zero, so 12.04 is written as 12 rather than 12.0. The path
   * stays open; callers that fill it add the closing `Z`.
   */
  private path(points: readonly Point[]): string {
    return `M${points.map(([x, y]) => `${+x.toFixed(1)} ${+y.toFixed(1)}`).join('L')}`
  }

  /**
   * Puts the shapes into a single element. Joining with `Z` closes each shape before the next one
   * starts with its own `M`.
   */
  private fill(colour: string, shapes: string[]): void {
    if (shapes.length)
      this.parts.push(`<path d="${shapes.join('Z')}Z" fill="${colour}"/>`)
  }

  private stroke(colour: string, width: number, lines: string[]): void {
    if (lines.length)
      this.parts.push(`<path d="${lines.join('')}" stroke="${colour}" stroke-width="${+width.toFixed(1)}"/>`)
  }

  /** Yields the multiples of `step` between two grid coordinates, and the one just before them. */
  private* lines(from: number, to: number, step: number): Generator<number> {
    for (let line = Math.floor(from / step) * step; line <= to; line += step)
      yield line
  }

  /**
   * Yields every `step`th block that may be visible. With `label`, includes blocks outside the drawing whose labels, up
   * to this many px long, can reach into it.
   */
  private* blocks(step = 1, label = 0): Generator<[column: number, row: number]> {
    const [left, top, right, bottom] = this.grid
    // Converts px to blocks: a label of 130 px reaches about 0.5 blocks at zoom 17 and about 1
    // block at zoom 16.
    const beyond = label / TILE_PX / this.pxPerPoint
    for (const column of this.lines(left - beyond, right + beyond, step)) {
      for (const row of this.lines(top - beyond, bottom + beyond, step))
        yield [column, row]
    }
  }

  /**
   * Converts each corner separately, so the square leans with the bent streets around it. `margin`
   * is taken off on each side, in blocks.
   */
  private area(column: number, row: number, size: number, margin: number): string {
    const [near, far] = [margin, size - margin]
    return this.path([[near, near], [far, near], [far, far], [near, far]].map(([east, south]) => this.at(column + east, row + south)))
  }

  private pond(column: number, row: number, size: number): string {
    const points = Array.from({ length: 14 }, (_, at) => {
      // The 14 angles make one full turn. The reach varies between half of `size` and all of it,
      // and the column shifts the pattern so that ponds differ.
      const [turn, reach] = [at / 7 * Math.PI, size * (0.75 + 0.25 * Math.sin(at * 2.3 + column))]
      return this.at(column + Math.cos(turn) * reach, row + Math.sin(turn) * reach * 0.7)
    })
    // The points serve as control points and the middles between them as ends of the curves. Two
    // curves thus meet on a straight line between their control points, which leaves no corner.
    // The last curve ends where the first began.
    const middle = ([x, y]: Point, [u, v]: Point) => `${+((x + u) / 2).toFixed(1)} ${+((y + v) / 2).toFixed(1)}`
    const curves = points.map((point, at) => `Q${point.map(value => +value.toFixed(1)).join(' ')} ${middle(point, points[(at + 1) % 14])}`)
    return `M${middle(points[13], points[0])}${curves.join('')}`
  }

  private lawnsAndHouses(): void {
    if (this.zoom >= 15) {
      // Lawns and houses test the same random number against the same limit, so a block gets one
      // or the other. Change both limits together.
      const lawns = [...this.blocks()].filter(block => !isParkBlock(...block) && seededRandomNumber(...block, 3) < 0.07)
      this.fill(COLOURS.lawn, lawns.map(([column, row]) => this.area(column, row, 1, 0.08)))
    }
    if (this.zoom >= 17) {
      const houses = [...this.blocks()].filter(block => !isParkBlock(...block) && seededRandomNumber(...block, 3) >= 0.07)
      // Places up to nine houses in rows of three. Place 5 is in the last column of the middle
      // row, 0.65 blocks east and 0.39 south of the crossing. The random margin of 0.02 to 0.06
      // leaves houses 0.18 to 0.1 blocks wide.
      this.fill(COLOURS.house, houses.flatMap(([column, row]) => [0, 1, 2, 3, 4, 5, 6, 7, 8]
        .filter(place => seededRandomNumber(column, row, place, 4) < 0.72)
        .map(place => this.area(column + 0.13 + place % 3 * 0.26, row + 0.13 + Math.floor(place / 3) * 0.26, 0.22, 0.02 + 0.04 * seededRandomNumber(column, row, place, 5)))))
    }
  }

  private parks(): void {
    if (this.zoom < 12)
      return
    // Parks are decided per square of 4 × 4 blocks, so looking at one block in four along each
    // axis finds a park once.
    const parks = [...this.blocks(STREET_SPACING.road)].filter(block => isParkBlock(...block))
    this.fill(COLOURS.park, parks.map(([column, row]) => this.area(column, row, STREET_SPACING.road, 0.06)))
    // A pond reaches at most 1.1 blocks east or west and 0.77 north or south of its middle, so it
    // stays inside the four blocks of its park.
    this.fill(COLOURS.sea, parks.filter(([column, row]) => seededRandomNumber(column, row, 8) < 0.6).map(([column, row]) => this.pond(column + 2.1, row + 1.9, 1.1)))
  }

  /** Draws a river from north to south every 90 blocks. Wide streets are drawn later, so they cross it like bridges. */
  private rivers(): void {
    if (this.zoom < 10)
      return
    const [left, top, right, bottom] = this.grid
    // Sets a point about every 6 px, but no closer than half a block: 3 blocks apart at zoom 10,
    // and 0.5 at zoom 17.
    const step = Math.max(0.5, 6 / this.pxPerPoint / TILE_PX)
    const rivers = [...this.lines(left - 90, right + 90, 90)].map((strip) => {
      // The river's column depends only on its strip and the row, so tiles agree on it. It stays
      // between 19.8 and 54.2 blocks east of the strip's start, which is why strips beginning west
      // of the drawing are needed too.
      const bend = (row: number) => strip + 37 + 14 * Math.sin(row / 31 + strip) + 3.2 * Math.sin(row / 7.3)
      return this.path([...this.lines(top, bottom + step, step)].map(row => this.at(bend(row), row)))
    })
    this.stroke(COLOURS.sea, Math.max(1.5, 210 * this.pxPerPoint), rivers)
  }

  private streets(rank: StreetKind): string[] {
    const [left, top, right, bottom] = this.grid
    const every = STREET_SPACING[rank]
    const wider = { lane: STREET_SPACING.road, road: STREET_SPACING.avenue, avenue: STREET_SPACING.motorway, motorway: Infinity }[rank]
    const isOfThisKind = (line: number) => line % wider !== 0
    // Leaves out pieces of the smallest streets, so that the blocks of houses between the streets differ in size.
    const open = (line: number, piece: number, way: number) => rank !== 'lane' || seededRandomNumber(line, piece, way) > 0.2
    // Keeps the points of a street about 31 px apart, but at least one block: 4 blocks at zoom 12,
    // 1 block from zoom 14. Lanes start at zoom 14, so their gaps fall on the same blocks at each
    // level.
    const step = Math.max(1, Math.round(0.12 / this.pxPerPoint))
    const draw = (line: number, from: number, to: number, way: number, at: (piece: number) => Point) => {
      const path: string[] = []
      let isConnected = false
      for (const piece of this.lines(from, to + step, step)) {
        const [x, y] = at(piece)
        path.push(`${isConnected ? 'L' : 'M'}${x.toFixed(1)} ${y.toFixed(1)}`)
        // Decides about the piece that starts at this point: if it is left out, the next point
        // begins with `M` instead of `L`. `way` is part of the seed, so that column 5 and row 5
        // get different gaps.
        isConnected = open(line, piece, way)
      }
      return path.join('')
    }
    return [
      ...[...this.lines(left, right, every)].filter(isOfThisKind).map(column => draw(column, top, bottom, 1, row => this.at(column, row))),
      ...[...this.lines(top, bottom, every)].filter(isOfThisKind).map(row => draw(row, left, right, 2, column => this.at(column, row))),
    ]
  }

  private allStreets(): void {
    // A road at zoom 15 is three levels past its first one, so it is 1 × 1.62³ ≈ 4.3 px wide. The
    // order of `STREETS` is kept, which puts wider kinds on top.
    const shown = STREETS.filter(({ from }) => this.zoom >= from).map(({ rank, from, width, growth }) => ({
      rank,
      width: width * growth ** (this.zoom - from),
      lines: this.streets(rank),
    }))
    const [lanes, others] = [shown.filter(({ rank }) => rank === 'lane'), shown.filter(({ rank }) => rank !== 'lane')]
    lanes.forEach(({ width, lines }) => this.stroke(COLOURS.lane, width, lines))
    // Parks and rivers come after the lanes to cover them, and before the wider streets, which
    // must stay visible.
    this.parks()
    this.rivers()
    // Draws the edges of these streets before any of their surfaces, 0.7 px wider on each side.
    // Drawing street by street instead would leave edges running across the crossings.
    others.forEach(({ rank, width, lines }) => this.stroke(rank === 'road' ? COLOURS.edge : COLOURS.wideEdge, width + 1.4, lines))
    others.forEach(({ rank, width, lines }) => this.stroke(COLOURS[rank as 'road'], width, lines))
  }

  /** Paints everything that isn't land as sea. */
  private sea(): void {
    const [left, top, right, bottom] = this.frame
    // Lets the painted rectangle end 40 px outside the drawing, so that its border stays out of
    // sight.
    const beyond = 40 / this.pxPerPoint
    const wide: Rectangle = [left - beyond, top - beyond, right + beyond, bottom + beyond]
    const land = landOutlinesWithin(wide, 0.8 / this.pxPerPoint)
    // A single outline that fills practically the whole rectangle means there is no sea to paint.
    if (land.length === 1 && calculateRingArea(land[0]) > 0.999 * (wide[2] - wide[0]) * (wide[3] - wide[1]))
      return
    const [[l, t], [r, b]] = [this.px([wide[0], wide[1]]), this.px([wide[2], wide[3]])]
    // With the even-odd rule, the land outlines inside the rectangle become holes, and only the
    // area around them turns blue.
    const rings = [this.path([[l, t], [r, t], [r, b], [l, b]]), ...land.map(ring => this.path(ring.map(point => this.px(point))))]
    this.parts.push(`<path d="${rings.join('Z')}Z" fill="${COLOURS.sea}" fill-rule="evenodd"/>`)
  }

  /**
   * `text` is escaped, but `more` goes into the tag unchanged and must consist of complete
   * attributes with a leading space.
   */
  private write(text: string, [x, y]: Point, size: number, colour: string, more = ''): void {
    this.parts.push(`<text x="${+x.toFixed(1)}" y="${+y.toFixed(1)}" font-size="${size}" fill="${colour}"${more}>${escape(text)}</text>`)
  }

  /** Connects each city with the three nearest ones, on zoomed-out maps that display no streets. */
  private cityConnections(): void {
    const links = CITIES.flatMap((city) => {
      // `filter` returns a new array, so sorting leaves `CITIES` in its own order, on which
      // `cities` relies when it takes the first few.
      const others = CITIES.filter(other => other !== city).sort((one, other) => metresBetween(one, city) - metresBetween(other, city))
      return others.slice(0, 3).map(other => this.path([city, other].map(end => this.px(positionToMapPixel(end)))))
    })
    this.stroke(COLOURS.motorway, 1.2, links)
  }

  private cities(): void {
    if (this.zoom > 11)
      return
    const shown = CITY_COUNTS[CITY_ZOOMS.filter(from => this.zoom >= from).length]
    for (const city of CITIES.slice(0, shown)) {
      const [x, y] = this.px(positionToMapPixel(city))
      if (this.zoom < 9)
        this.parts.push(`<circle cx="${x.toFixed(1)}" cy="${y.toFixed(1)}" r="2.6" fill="#fff" stroke="${COLOURS.text}" stroke-width="1.4"/>`)
      this.write(city.name.replace('市', ''), [x, this.zoom < 9 ? y - 8 : y], this.zoom < 9 ? 12 : 15, COLOURS.cityText, ' font-weight="600"')
    }
  }

  /** Writes each street's name along the street, character by character. */
  private streetNames(): void {
    if (this.zoom < 15)
      return
    const every = this.zoom === 15 ? STREET_SPACING.avenue : STREET_SPACING.road
    // The distance between characters in blocks, 0.0625 at zoom 17 and 0.125 at zoom 16, which
    // keeps them 16 px apart at each level.
    const apart = CHARACTER_SPACING_PX / TILE_PX / this.pxPerPoint
    for (const [column, row] of this.blocks(every, MAX_LABEL_PX)) {
      if (!isParkBlock(column, row)) {
        [...streetName(row, 'row')].forEach((sign, at) => this.write(sign, this.at(column + every * 0.45 + at * apart, row), 11, COLOURS.streetText));
        [...streetName(column, 'column')].forEach((sign, at) => this.write(sign, this.at(column, row + every * 0.45 + at * apart), 11, COLOURS.streetText))
      }
    }
  }

  private places(): void {
    if (this.zoom < 15)
      return
    const every = this.zoom === 15 ? 2 : 1
    // Place labels are centred on their place, so only half their length can reach into the
    // drawing from outside.
    for (const [column, row] of this.blocks(every, MAX_LABEL_PX / 2)) {
      // Up to zoom 17 a block shows just its first place; from 18 on, `undefined` makes `slice`
      // keep the whole list.
      for (const place of placesOfBlock(column, row).slice(0, this.zoom > 17 ? undefined : 1)) {
        const [x, y] = this.px(positionToMapPixel(place))
        this.parts.push(`<circle cx="${x.toFixed(1)}" cy="${y.toFixed(1)}" r="4" fill="${place.colour}" stroke="#fff"/>`)
        // Cuts the name at its first bracket, so a bus stop ending in `口(公交站)` is labelled up to
        // `口`.
        this.write(place.name.replace(/[(（].*/, ''), [x, y + 14], 11, COLOURS.text)
      }
    }
  }

  /**
   * To be called once per instance, as the collected parts are never cleared. The sea comes after
   * streets, names and places to hide those that lie in the water, and the cities come last so
   * that their names stay readable on it.
   */
  draw(width: number, height: number, scale = 1): string {
    this.lawnsAndHouses()
    if (this.zoom >= 9)
      this.allStreets()
    else
      this.cityConnections()
    this.streetNames()
    this.places()
    this.sea()
    this.cities()
    const style = `fill="none" stroke-linejoin="round" stroke-linecap="round" font-family="system-ui,PingFang SC,Noto Sans CJK SC,sans-serif" text-anchor="middle" dominant-baseline="central"`
    // `scale` changes only the outer size, while the `viewBox` keeps the px used for drawing, so
    // text and lines grow along with the map.
    return `<svg xmlns="http://www.w3.org/2000/svg" width="${width * scale}" height="${height * scale}" viewBox="0 0 ${width} ${height}" ${style}><style>text{paint-order:stroke;stroke:#fff;stroke-width:2.4px}</style><path d="M0 0H${width}V${height}H0Z" fill="${COLOURS.land}"/>${this.parts.join('')}</svg>`
  }
}

export function drawSvgTile(zoom: number, column: number, row: number): string {
  // One tile at zoom 15 covers 1024 world pixels, so column 3 starts at 3072.
  const size = TILE_PX * 2 ** (BLOCK_ZOOM - zoom)
  const [left, top] = [column * size, row * size]
  return new MapDrawing([left, top, left + size, top + size], zoom).draw(TILE_PX, TILE_PX)
}

/** Draws the surroundings of a position as SVG, in a size of `width` × `height` px multiplied by `scale`. */
export function drawSvgMapAround(position: Position, zoom: number, width: number, height: number, scale: number): string {
  const [x, y] = positionToMapPixel(position)
  // Half the size in world pixels: a drawing 400 px wide at zoom 16 reaches 400 world pixels to
  // either side.
  const [east, south] = [width, height].map(size => size / 2 * 2 ** (BLOCK_ZOOM - zoom))
  return new MapDrawing([x - east, y - south, x + east, y + south], zoom).draw(width, height, scale)
}
