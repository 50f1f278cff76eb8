/*
 * Holds the table of cities with their stations and answers three kinds of question from it: which
 * city a name belongs to, which stations to list under each letter, and which stations lie near a
 * city. The table is the single source for all three, and its order shows through in the letter
 * groups and their codes. The name lookup is built once on loading, while groups and distances are
 * computed on each call.
 */
import type { Position } from '../map/grid'
import type { NearStation, StationGroup } from '@/wire/trains'
import { metresBetween } from '../map/grid'

export interface RailCity extends Position {
  /** First letter of the city's name in Latin letters; the app groups stations by it. */
  letter: string
  name: string
  /**
   * None of them has to bear the city's name: 重庆 is listed without such a station.
   */
  stations: string[]
}

/**
 * Longitude comes before latitude; swapping them would still compile, as both are numbers. The
 * remaining arguments become the stations, in the order given.
 */
const city = (letter: string, name: string, longitude: number, latitude: number, ...stations: string[]): RailCity =>
  ({ letter, name, longitude, latitude, stations })

/**
 * Where a city has several stations, slow trains stop at the one named like the city, and fast trains at the others.
 */
export const RAIL_CITIES: readonly RailCity[] = [
  city('A', '鞍山', 122.99, 41.11, '鞍山西', '鞍山'),
  city('A', '安阳', 114.39, 36.1, '安阳东'),
  city('B', '北京', 116.41, 39.9, '北京南', '北京西', '北京朝阳', '北京丰台', '北京'),
  city('B', '保定', 115.46, 38.87, '保定东', '保定'),
  city('B', '包头', 109.84, 40.66, '包头'),
  city('B', '蚌埠', 117.39, 32.92, '蚌埠南'),
  city('C', '成都', 104.07, 30.57, '成都东', '成都南', '成都西', '成都'),
  city('C', '重庆', 106.55, 29.56, '重庆北', '重庆西', '重庆东'),
  city('C', '长沙', 112.94, 28.23, '长沙南', '长沙'),
  city('C', '长春', 125.32, 43.82, '长春西', '长春'),
  city('C', '常州', 119.97, 31.81, '常州北', '常州'),
  city('D', '大连', 121.61, 38.91, '大连北', '大连'),
  city('D', '德州', 116.36, 37.43, '德州东'),
  city('D', '大同', 113.3, 40.08, '大同南'),
  city('E', '恩施', 109.49, 30.27, '恩施'),
  city('F', '福州', 119.3, 26.07, '福州南', '福州'),
  city('F', '佛山', 113.12, 23.02, '佛山西'),
  city('G', '广州', 113.26, 23.13, '广州南', '广州白云', '广州东', '广州'),
  city('G', '贵阳', 106.63, 26.65, '贵阳北', '贵阳'),
  city('G', '桂林', 110.29, 25.27, '桂林北', '桂林'),
  city('G', '赣州', 114.93, 25.83, '赣州西'),
  city('H', '杭州', 120.16, 30.27, '杭州东', '杭州西', '杭州南', '杭州'),
  city('H', '合肥', 117.23, 31.82, '合肥南', '合肥'),
  city('H', '哈尔滨', 126.54, 45.8, '哈尔滨西', '哈尔滨'),
  city('H', '呼和浩特', 111.75, 40.84, '呼和浩特东'),
  city('H', '海口', 110.2, 20.04, '海口东'),
  city('H', '衡阳', 112.57, 26.89, '衡阳东'),
  city('J', '济南', 117.12, 36.65, '济南西', '济南东', '济南'),
  city('J', '嘉兴', 120.76, 30.75, '嘉兴南'),
  city('J', '金华', 119.65, 29.08, '金华'),
  city('J', '九江', 116, 29.71, '九江'),
  city('K', '昆明', 102.83, 24.88, '昆明南', '昆明'),
  city('K', '昆山', 120.98, 31.39, '昆山南'),
  city('L', '兰州', 103.83, 36.06, '兰州西', '兰州'),
  city('L', '洛阳', 112.45, 34.62, '洛阳龙门'),
  city('L', '拉萨', 91.14, 29.65, '拉萨'),
  city('L', '连云港', 119.22, 34.6, '连云港'),
  city('M', '绵阳', 104.68, 31.47, '绵阳'),
  city('M', '牡丹江', 129.63, 44.55, '牡丹江'),
  city('N', '南京', 118.8, 32.06, '南京南', '南京'),
  city('N', '南昌', 115.86, 28.68, '南昌西', '南昌'),
  city('N', '南宁', 108.37, 22.82, '南宁东'),
  city('N', '宁波', 121.55, 29.87, '宁波'),
  city('P', '莆田', 119.01, 25.45, '莆田'),
  city('P', '平顶山', 113.19, 33.77, '平顶山西'),
  city('Q', '青岛', 120.38, 36.07, '青岛北', '青岛'),
  city('Q', '泉州', 118.68, 24.87, '泉州'),
  city('Q', '秦皇岛', 119.6, 39.94, '秦皇岛'),
  city('R', '日照', 119.53, 35.42, '日照西'),
  city('S', '上海', 121.47, 31.23, '上海虹桥', '上海南', '上海松江', '上海'),
  city('S', '深圳', 114.06, 22.54, '深圳北', '福田', '深圳'),
  city('S', '沈阳', 123.43, 41.81, '沈阳北', '沈阳南', '沈阳'),
  city('S', '苏州', 120.59, 31.3, '苏州北', '苏州'),
  city('S', '石家庄', 114.51, 38.04, '石家庄'),
  city('S', '绍兴', 120.58, 30, '绍兴北'),
  city('S', '三亚', 109.51, 18.25, '三亚'),
  city('T', '天津', 117.2, 39.08, '天津南', '天津西', '天津'),
  city('T', '太原', 112.55, 37.87, '太原南', '太原'),
  city('T', '唐山', 118.18, 39.63, '唐山'),
  city('T', '台州', 121.42, 28.66, '台州'),
  city('W', '武汉', 114.31, 30.59, '汉口', '武昌', '武汉'),
  city('W', '无锡', 120.31, 31.49, '无锡东', '无锡'),
  city('W', '温州', 120.7, 28, '温州南'),
  city('W', '乌鲁木齐', 87.62, 43.83, '乌鲁木齐'),
  city('X', '西安', 108.94, 34.34, '西安北', '西安'),
  city('X', '徐州', 117.28, 34.2, '徐州东', '徐州'),
  city('X', '厦门', 118.09, 24.48, '厦门北', '厦门'),
  city('X', '西宁', 101.78, 36.62, '西宁'),
  city('X', '襄阳', 112.12, 32.01, '襄阳东'),
  city('Y', '宜昌', 111.29, 30.69, '宜昌东'),
  city('Y', '银川', 106.23, 38.49, '银川'),
  city('Y', '义乌', 120.08, 29.31, '义乌'),
  city('Y', '扬州', 119.41, 32.39, '扬州东'),
  city('Y', '烟台', 121.45, 37.46, '烟台'),
  city('Z', '郑州', 113.63, 34.75, '郑州东', '郑州'),
  city('Z', '珠海', 113.58, 22.27, '珠海'),
  city('Z', '株洲', 113.13, 27.83, '株洲西'),
  city('Z', '镇江', 119.43, 32.19, '镇江南', '镇江'),
]

/**
 * Each name is spelt as in RAIL_CITIES, but nothing ties the two lists together, so a city renamed
 * there has to be renamed here too.
 */
export const POPULAR_CITIES = ['北京', '上海', '杭州', '广州', '深圳', '南京', '武汉', '成都', '西安', '重庆', '苏州', '长沙']

/**
 * Both station and city names are keys: 福田 leads to 深圳, and 安阳 is found although its only station
 * is 安阳东. A city and its station of the same name share a key harmlessly, as both give the same
 * city. If two cities listed the same station name, the later one would win.
 */
const citiesByName = new Map(RAIL_CITIES.flatMap(one => [...one.stations, one.name].map(name => [name, one] as const)))

export const findCityByStationOrName = (name: string): RailCity | undefined => citiesByName.get(name)

/**
 * The set keeps letters in the order of their first appearance, and codes count from 1 in that
 * order. No city has the letter I, so H is 8 and J is 9. A new letter in the middle of the table
 * shifts the codes after it.
 */
export const stationGroups = (): StationGroup[] => [...new Set(RAIL_CITIES.map(({ letter }) => letter))].map((letter, at) => ({
  name: letter,
  stationCode: String(at + 1),
  list: RAIL_CITIES.filter(one => one.letter === letter).flatMap(({ name, stations }) => stations.map(stationName => ({ cityName: name, stationName }))),
}))

/**
 * Applies between city centres, before a station's own distance of 3 to 14.9 km is added, so a
 * listed distance may exceed 120 km.
 */
const MAX_DISTANCE_M = 120_000
const MAX_RESULTS = 6

/** An invented distance between a station and the centre of its city, in km; always the same for a station */
const distanceFromCentre = (name: string) => 3 + [...name].reduce((sum, character) => sum + character.charCodeAt(0), 0) % 120 / 10

/** Returns the stations nearest to a city's centre, including those of neighbouring cities. */
export function stationsNearCity(cityName: string): NearStation[] {
  // A station name works as well, and the search then starts from the centre of its city.
  const here = findCityByStationOrName(cityName)
  // An unknown name gives an empty list, not an error.
  if (!here)
    return []
  // For a centre 50,000 m away and a station whose character codes add up to 250, 250 % 120 / 10
  // is 1, plus 3 makes 4, so the result is 54.0km. Sorting has to come before both the cut, to
  // keep the nearest stations, and the formatting, since as text 10.0km would come before 9.0km.
  return RAIL_CITIES
    .map(one => ({ one, away: metresBetween(here, one) }))
    .filter(({ away }) => away < MAX_DISTANCE_M)
    .flatMap(({ one, away }) => one.stations.map(stationName => ({ stationName, km: away / 1000 + distanceFromCentre(stationName) })))
    .sort((one, other) => one.km - other.km)
    .slice(0, MAX_RESULTS)
    .map(({ stationName, km }) => ({ stationName, distance: `${km.toFixed(1)}km` }))
}
