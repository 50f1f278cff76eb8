/*
 * Turns a position into a city and a district without any boundary data, from a fixed table of
 * city centres. A position is first matched to the closest centre by distance. The city found can
 * then be passed on with the same position, and the direction from its centre picks one of the
 * listed districts. The table is constant and both lookups only read it.
 */
import type { Position } from './grid'
import { metresBetween } from './grid'

export interface City extends Position {
  province: string
  name: string
  /**
   * Order matters: the names divide the circle into equal sectors, counterclockwise from due west
   * through south, east and north. At least one is needed, or the lookup has nothing to return.
   */
  districts: string[]
}

const city = (province: string, name: string, longitude: number, latitude: number, ...districts: string[]): City =>
  ({ province, name, longitude, latitude, districts })

/** Sorted by importance, because zoomed-out maps display only the first cities */
export const CITIES: readonly City[] = [
  city('北京市', '北京市', 116.4074, 39.9042, '东城区', '西城区', '朝阳区', '海淀区'),
  city('上海市', '上海市', 121.4737, 31.2304, '黄浦区', '静安区', '徐汇区', '浦东新区'),
  city('广东省', '广州市', 113.2644, 23.1291, '越秀区', '天河区', '海珠区'),
  city('四川省', '成都市', 104.0665, 30.5723, '锦江区', '武侯区', '青羊区'),
  city('陕西省', '西安市', 108.9402, 34.3416, '碑林区', '雁塔区'),
  city('湖北省', '武汉市', 114.3055, 30.5928, '武昌区', '江汉区'),
  city('辽宁省', '沈阳市', 123.4315, 41.8057, '和平区', '沈河区'),
  city('新疆维吾尔自治区', '乌鲁木齐市', 87.6168, 43.8256, '天山区'),
  city('西藏自治区', '拉萨市', 91.1409, 29.6456, '城关区'),
  city('黑龙江省', '哈尔滨市', 126.535, 45.8038, '道里区', '南岗区'),
  city('云南省', '昆明市', 102.8329, 24.8801, '五华区', '盘龙区'),
  city('甘肃省', '兰州市', 103.8343, 36.0611, '城关区'),
  city('浙江省', '杭州市', 120.1551, 30.2741, '西湖区', '上城区', '拱墅区'),
  city('重庆市', '重庆市', 106.5516, 29.563, '渝中区', '江北区'),
  city('江苏省', '南京市', 118.7969, 32.0603, '玄武区', '鼓楼区'),
  city('山东省', '济南市', 117.1201, 36.6512, '历下区', '市中区'),
  city('湖南省', '长沙市', 112.9388, 28.2282, '岳麓区', '芙蓉区'),
  city('河南省', '郑州市', 113.6254, 34.7466, '金水区', '二七区'),
  city('福建省', '福州市', 119.2965, 26.0745, '鼓楼区', '台江区'),
  city('内蒙古自治区', '呼和浩特市', 111.7492, 40.8427, '新城区'),
  city('广西壮族自治区', '南宁市', 108.3669, 22.817, '青秀区'),
  city('青海省', '西宁市', 101.7782, 36.6171, '城中区'),
  city('贵州省', '贵阳市', 106.6302, 26.647, '南明区', '云岩区'),
  city('吉林省', '长春市', 125.3235, 43.8171, '朝阳区', '南关区'),
  city('海南省', '海口市', 110.1983, 20.044, '龙华区'),
  city('天津市', '天津市', 117.2008, 39.0842, '和平区', '南开区'),
  city('河北省', '石家庄市', 114.5149, 38.0428, '长安区'),
  city('山西省', '太原市', 112.5489, 37.8706, '迎泽区'),
  city('安徽省', '合肥市', 117.2272, 31.8206, '蜀山区'),
  city('江西省', '南昌市', 115.8582, 28.682, '东湖区'),
  city('宁夏回族自治区', '银川市', 106.2309, 38.4872, '兴庆区'),
  city('广东省', '深圳市', 114.0579, 22.5431, '福田区', '南山区'),
  city('福建省', '厦门市', 118.0894, 24.4798, '思明区'),
  city('山东省', '青岛市', 120.3826, 36.0671, '市南区'),
  city('辽宁省', '大连市', 121.6147, 38.914, '中山区'),
  city('江苏省', '苏州市', 120.5853, 31.2989, '姑苏区'),
]

const MAX_DISTANCE_M = 250_000

/** Returns the nearest city; undefined if none is within 250 km. */
export function findNearestCity(position: Position): City | undefined {
  // `map` makes a new array, so sorting by distance leaves the order of `CITIES` intact.
  const [nearest] = CITIES.map(one => ({ one, away: metresBetween(one, position) })).sort((a, b) => a.away - b.away)
  return nearest.away < MAX_DISTANCE_M ? nearest.one : undefined
}

/**
 * Returns the district of a city that contains a position. For simplicity, each district covers all places in one
 * direction from the city's centre.
 */
export function districtAt(city: City, { latitude, longitude }: Position): string {
  // Scales the angle from -π..π to 0..1: just south of due west is near 0, south 0.25, east 0.5,
  // north 0.75, and due west 1.
  const turn = Math.atan2(latitude - city.latitude, longitude - city.longitude) / 2 / Math.PI + 0.5
  // With four districts, due north gives 0.75 * 4 = 3, the last one. Due west gives 4, past the
  // end, which the remainder wraps to 0.
  return city.districts[Math.floor(turn * city.districts.length) % city.districts.length]
}
