import { Device } from '@capacitor/device'
import { onPhone } from './shell'

export interface DeviceFields {
  deviceId: string
  /** Empty in a browser, which doesn't tell them */
  deviceBrand: string
  deviceModel: string
}

export async function readDevice(): Promise<DeviceFields> {
  const { identifier: deviceId } = await Device.getId()
  if (!onPhone)
    return { deviceId, deviceBrand: '', deviceModel: '' }
  const { manufacturer, model } = await Device.getInfo()
  return { deviceId, deviceBrand: manufacturer, deviceModel: model }
}
