package com.orvid.pictara;

import java.lang.ref.PhantomReference;
import java.lang.ref.ReferenceQueue;
import java.util.Arrays;

/**
 * The handles of the peers of an object and of up to two that belong to it. They are given back after the last of these
 * objects has died. This costs the garbage collector much less than a finalizer for each.
 */
final class PeerReference extends PhantomReference<NativeObject> {
  private static final int PEERS = 3;
  private static final int RELEASED_AT_ONCE = 32;
  private static final int MILLISECONDS_OF_PATIENCE = 50;

  private static final ReferenceQueue<NativeObject> DEAD = new ReferenceQueue<>();
  private static final Object LOCK = new Object();

  /** Those whose peers have not been given back. They would be garbage themselves otherwise. Guarded by the lock. */
  private static PeerReference[] living = new PeerReference[1024];

  private static int livingCount;

  static {
    Thread thread = new Thread(null, PeerReference::releaseForEver, "Peers", 0, false);
    thread.setDaemon(true);
    thread.start();
  }

  private int place;
  private int peer0;
  private int peer1;
  private int peer2;

  PeerReference(NativeObject object, int peer) {
    super(object, DEAD);
    peer0 = peer;
    synchronized (LOCK) {
      if (livingCount == living.length) living = Arrays.copyOf(living, 2 * livingCount);
      place = livingCount++;
      living[place] = this;
    }
  }

  /** Puts a peer in the place of another one, or of 0 when it is new. False when there is no such place. */
  synchronized boolean replace(int peer, int replacement) {
    if (peer0 == peer) peer0 = replacement;
    else if (peer1 == peer) peer1 = replacement;
    else if (peer2 == peer) peer2 = replacement;
    else return false;
    return true;
  }

  /** Gives back the peers of some dead objects. False when there were none. */
  static boolean releaseDead() {
    int[] peers = new int[RELEASED_AT_ONCE * PEERS];
    int count = 0;
    synchronized (LOCK) {
      while (count < peers.length && DEAD.poll() instanceof PeerReference dead) {
        dead.forget();
        peers[count++] = dead.peer0;
        peers[count++] = dead.peer1;
        peers[count++] = dead.peer2;
      }
    }
    if (count > 0) release(peers);
    return count > 0;
  }

  private void forget() {
    PeerReference last = living[--livingCount];
    living[place] = last;
    last.place = place;
    living[livingCount] = null;
  }

  private static void releaseForEver() {
    while (true) {
      try {
        PeerReference dead = (PeerReference) DEAD.remove();
        synchronized (LOCK) {
          dead.forget();
        }
        release(new int[] {dead.peer0, dead.peer1, dead.peer2});
        // Who goes on making objects gives back the rest, and gets memory that is still in the processor's cache.
        Thread.sleep(MILLISECONDS_OF_PATIENCE);
        while (releaseDead()) {}
      } catch (InterruptedException | RuntimeException problem) {
        // The program has ended, and with it the peers.
      }
    }
  }

  /** Gives back the peers with these handles, of which 0 is none. */
  private static native void release(int[] peers);
}
