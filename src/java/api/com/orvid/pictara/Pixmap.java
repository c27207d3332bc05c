package com.orvid.pictara;

import com.orvid.pictara.utils.JPack;

/** Conversions of pictures. A size is that of the longer side, a rotation counts quarter turns, a quality is 0 to 10. */
public final class Pixmap {
  private Pixmap() {}

  public static native byte[] getAsJPEG(Pack pixmap, int size, int rotation, int quality);

  public static native void rotateJpeg(InputDataStream input, OutputDataStream output, int rotation, int quality);

  public static native void createPixmapPackFromJPEG(Pack pixmap, byte[] data);

  public static native JPack readJPEGInfoFromAsset1(Asset asset);

  public static native Pack createFromAsset1(Asset asset, String handlingSet, int size, int rotation);

  public static native void createPixmapPackFromPNG(Pack pixmap, byte[] data);
}
