import { Device } from '@capacitor/device'
import { isNativeApp } from './platform'

export interface DeviceFields {
  deviceId: string
  /** Empty in browsers */
  deviceBrand: string
  deviceModel: string
}

export async function readDevice(): Promise<DeviceFields> {
  const { identifier: deviceId } = await Device.getId()
  if (!isNativeApp)
    return { deviceId, deviceBrand: '', deviceModel: '' }
  const { manufacturer, model } = await Device.getInfo()
  return { deviceId, deviceBrand: manufacturer, deviceModel: model }
}
